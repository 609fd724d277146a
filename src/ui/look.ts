/** What every piece stands on: type face, tokens and the plain look of elements. */
import "@fontsource-variable/inter/wght.css";
import "./tokens.css";
import "./base.css";

// Parts that load late are missing without a connection, and after an update, which brings others in their place.
// Whoever tells of the failure shows what it says. What screens only work out is also tested without a window.
globalThis.window?.addEventListener("vite:preloadError", ({ payload }) => {
  payload.message = "This part has not loaded. Check the connection, then reload the page.";
});
