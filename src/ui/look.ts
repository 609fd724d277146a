/** What every piece stands on: type face, tokens and the plain look of elements. */
import "@fontsource-variable/inter/wght.css";
import "./tokens.css";
import "./base.css";
import "./two-fingers";

// Parts that load late are missing without a connection, and after an update, which brings others in their place.
// Whoever tells of the failure shows what it says. What screens only work out is also tested without a window.
globalThis.window?.addEventListener("vite:preloadError", ({ payload }) => {
  payload.message = "This part has not loaded. Check the connection, then reload the page.";
});

// A tap on plain text, or a field that has gone, leaves a caret that nobody sees. At each drawing and change of focus the
// browser would look for its place, through the whole page.
globalThis.window?.addEventListener(
  "click",
  () => {
    const selection = getSelection();
    if (selection?.type === "Caret" && !document.activeElement?.matches("input, textarea")) selection.empty();
  },
  true,
);
