/** The shell runs in one variant only; every entry page leads there. */
location.replace("zuriz-ivere.html?shell=v2");
