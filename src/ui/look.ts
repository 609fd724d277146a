/** What every piece stands on: type face, tokens and the plain look of elements. */
import "@fontsource-variable/inter/wght.css";
import "./tokens.css";
import "./base.css";
