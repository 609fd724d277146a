/** Runs before each file of tests in the browser, which would find the view, branch or counter that the one before has chosen. */
localStorage.clear();
sessionStorage.clear();
// the cloud is on this machine: a browser that finds no network would have what is tested wait for one
Object.defineProperty(navigator, "onLine", { get: () => true, configurable: true });
