// Runs before the rest of every page. Has to run in browsers that understand none of the system's own code.
(() => {
  const own = (type, name) => Boolean(type) && name in type;
  const needed = [
    own(window, "structuredClone"),
    own(Object, "hasOwn"),
    own(window.Promise, "any"),
    own(window.AbortSignal, "timeout"),
    own(Array.prototype, "at"),
    own(Array.prototype, "findLast"),
    own(Array.prototype, "toSorted"),
  ];
  if (needed.indexOf(false) < 0) return loadAnewWithoutFile();
  window.stop();
  document.documentElement.innerHTML =
    '<body style="font: 20px/1.5 sans-serif; max-width: 32em; margin: 15vh auto; padding: 0 1em">' +
    "<h1>This browser is too old</h1>" +
    "<p>Corvanta could not take orders with it. Update the browser, then open this page again. It needs Chrome or Edge 110, " +
    "Firefox 126, Safari 16.4, or a newer one.</p></body>";

  // where one of its own files got lost on the way, the page would stay white or without its looks until somebody loads it anew
  function loadAnewWithoutFile() {
    let isUsed = false;
    const load = ({ ok, status }) => {
      // some web servers refuse this way to ask
      if (!ok && status !== 405) wait();
      // whoever works with it as it is goes on, and the window's program loads all anew once he has left
      else if (isUsed) parent.dispatchEvent(Object.assign(new Event("vite:preloadError"), { payload: {} }));
      else location.reload();
    };
    const ask = () => fetch(location.href, { method: "HEAD", cache: "no-store" }).then(load, wait);
    const wait = () => setTimeout(ask, 3000);
    // other scripts come from outside, and never do without the Internet
    const hear = ({ target }) => target.type === "module" && wait();
    addEventListener("error", hear, true);

    // the browser has waited for them before it runs this. One that is gone for good is asked for once more
    const mark = `ps:lostSheet:${location.pathname}`;
    const sheets = Array.from(document.querySelectorAll('link[rel="stylesheet"][href^="/"]'));
    if (!sheets.some(isLost)) sessionStorage.removeItem(mark);
    else if (!sessionStorage.getItem(mark)) {
      sessionStorage.setItem(mark, "1");
      // where the program got lost, too, there is nothing to work with
      const use = () => {
        isUsed = document.body.childElementCount > 0;
      };
      for (const sign of ["pointerdown", "keydown"]) addEventListener(sign, use, true);
      ask();
    }
  }

  function isLost({ sheet }) {
    try {
      return sheet.cssRules.length === 0;
    } catch (_) {
      return true;
    }
  }
})();
