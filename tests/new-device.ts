/** Runs before each file of tests in the browser, which would find the view, branch or counter that the one before has chosen. */
localStorage.clear();
sessionStorage.clear();
