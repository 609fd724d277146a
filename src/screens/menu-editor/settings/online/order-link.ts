/*
 * Makes, shows and copies the token link to a menu, and binds a host name to it. Two variables
 * hold the state: `link` as last made, and `typedHost` as last typed or bound; `host` and `origin`
 * derive from them and the page's address where a link has to begin. The buttons run `generate`
 * and `bind`, which report by toast, while a save calls `ensure`, which does both quietly and
 * returns its report as lines. `forget` has to be called when another menu comes on screen.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { messageOf } from "../../../../base/text";
import { bindHost, boundHostOf, makeOrderToken } from "../../../../services/channels/online-ordering";
import {
  addressOfHost,
  buildOnlineOrderLink,
  hasOrderLink,
  isHostForGuests,
  normalizeOnlineDomainHostInput,
  type Reach,
  reachOf,
} from "../../../../services/channels/rules/online-order";
import { NO_ANSWER } from "../../../../services/cloud/client";
import type { Place } from "../../../../services/menu/place";
import { copyTextToClipboard } from "../../../../services/platform/clipboard";
import { notice } from "../../../../ui/content/card";
import { button } from "../../../../ui/controls/button";
import { textField } from "../../../../ui/controls/field";
import { askConfirm } from "../../../../ui/overlays/dialog";
import { showToast } from "../../../../ui/overlays/toast";
import type { Steps } from "./steps";

interface OrderLink {
  /** With the menu's document, once it is read. */
  content(view: Record<string, unknown> | undefined): TemplateResult;
  /** Part of each save: the menu has a link, and the domain leads to it. Answers what there is to say about both. */
  ensure(): Promise<string[]>;
  /** For another menu. */
  forget(): void;
}

/** Who cannot open an address; nobody is missing for "everyone". */
const ONLY_HERE: Record<Reach, string> = {
  everyone: "",
  network: "Only devices in the restaurant's own network can open this link. Bind a domain for your guests.",
  machine: "Only this machine can open this link. Bind a domain for your guests.",
};

const closedTo = (host: string) =>
  `${host} is no domain that guests can open. Enter one like order.example.com.`;

/**
 * Outlives the section, so a message from an earlier visit is also replaced. It starts as a
 * function that does nothing, which spares the first `tell` a check.
 */
let takeToastAway = () => {};

function tell(text: string, kind: "success" | "error" = "success"): void {
  takeToastAway();
  takeToastAway = showToast(text, kind, { place: "top", ttlMs: kind === "error" ? 6_500 : 0 });
}

/** How guests get to the menu: a link that can be taken back, and a domain of the restaurant's own. */
export function orderLink({
  place,
  steps,
  redraw,
  enable,
}: {
  /**
   * A function, because the view can change while the section is open; each request asks for the
   * place anew.
   */
  place: () => Place;
  /**
   * Shared with the section, which looks for the names "link" and "domain" to know that the menu
   * is in use.
   */
  steps: Steps;
  redraw: () => void;
  /** Switches online ordering of the menu on, with what is on screen. */
  enable: () => Promise<void>;
}): OrderLink {
  /** Known only from when it is made until somebody leaves. */
  let link = "";
  /** Nothing until somebody has typed one. */
  let typedHost: string | undefined;

  /** A page at the counter is opened under a name that leads guests nowhere: then the bound one, if there is one. */
  const host = () => {
    const known = reachOf(location.host) === "everyone" ? location.host : boundHostOf(place());
    // An empty string stands for no domain. `origin`, `bind` and `ensure` all rely on that.
    return isHostForGuests(known) ? known : "";
  };
  const origin = () => (["", location.host].includes(host()) ? location.origin : addressOfHost(host()));
  const show = (token: string) => {
    link = buildOnlineOrderLink(origin(), { ...place(), token });
    redraw();
  };

  // Asks first without replacing anything. A token that exists is replaced after a confirmation,
  // by a second request with `true`, because that ends the links guests already have.
  const generate = async () => {
    try {
      let answer = await makeOrderToken(place(), false);
      if (answer.alreadyExists) {
        const isMeant = await askConfirm({
          title: "Generate / Rotate Link",
          message:
            "A token already exists for this view.\n\nRotate token and generate a NEW link? (Old links will stop working)",
          confirmLabel: "Rotate",
          dangerous: true,
        });
        // what stands there still works, and could not be shown again
        if (!isMeant) return;
        // With no answer it is unknown whether the old token was replaced, so the message must not
        // claim that nothing happened. Other errors pass unchanged.
        answer = await makeOrderToken(place(), true).catch((error) => {
          if (messageOf(error) !== NO_ANSWER) throw error;
          throw new Error(
            "The cloud does not answer. Guests' old links may have ended: generate one once more.",
          );
        });
      }
      if (!answer.token) {
        tell("Token exists but cannot be revealed.\nClick Generate/Rotate to create a NEW token.", "error");
        return;
      }
      // Shown before the hours are saved: the token is not given out a second time, so a failed
      // save must not cost the link.
      show(answer.token);
      // A failure here becomes a warning below the success message, since the link itself is made.
      const warning = await enable().then(
        () => "",
        (error) => `\n⚠ The hours on screen were not saved: ${messageOf(error)}`,
      );
      tell(`✅ Link generated.${warning}`);
    } catch (error) {
      tell(`❌ Failed to generate link: ${messageOf(error)}`, "error");
    }
  };

  const bind = async () => {
    // `??` and not `||`: a field that was emptied counts as typed and leads to the request for a
    // domain, instead of quietly binding the host known before.
    const wanted = normalizeOnlineDomainHostInput(typedHost ?? host());
    if (wanted === "") {
      tell("Please enter a valid domain (e.g. order.example.com).", "error");
      return;
    }
    if (!isHostForGuests(wanted)) {
      tell(`❌ Failed to bind domain: ${closedTo(wanted)}`, "error");
      return;
    }
    try {
      const bound = await bindHost(place(), wanted);
      // From now on the field shows the host as it was bound, and the next save binds that one
      // again.
      typedHost = bound.host;
      const address = `${addressOfHost(bound.host)}/`;
      // the link was made for the host from before
      link = link.replace(/^https?:\/\/[^/]+/, origin());
      const who =
        bound.host === location.host
          ? `Staff sign in at ${address}, so customers need the link.`
          : `${reachOf(bound.host) === "everyone" ? "Customers" : "This machine"} can now open: ${address}`;
      tell(`✅ Domain bound.\n\nHost: ${bound.host}\nView: ${bound.viewId}\n\n${who}`);
    } catch (error) {
      tell(`❌ Failed to bind domain: ${messageOf(error)}`, "error");
    }
  };

  const copy = async () => {
    if (link === "") {
      tell("No link to copy. Generate it first.", "error");
      return;
    }
    await copyTextToClipboard(link).then(
      () => tell("✅ Copied."),
      (error) => tell(`❌ Copy failed: ${messageOf(error)}`, "error"),
    );
  };

  return {
    // A link carries the token of one view and would mislead under another. `undefined` lets the
    // field show `host()` again, which an empty string would not.
    forget() {
      link = "";
      typedHost = undefined;
    },

    async ensure() {
      const said: string[] = [];
      const warnings: string[] = [];
      const wanted = normalizeOnlineDomainHostInput(typedHost ?? host());
      // Hides the outer `bind` on purpose of a quiet save: no toast, and nothing to do when no
      // domain is known. Text that was typed but is no usable host throws, which ends as a
      // warning.
      const bind = async () => {
        if (isHostForGuests(wanted)) return bindHost(place(), wanted);
        if (typedHost?.trim()) throw new Error(closedTo(typedHost.trim()));
        return undefined;
      };
      // Both requests run side by side, and neither failure stops the other. `false` leaves an
      // existing token alone, so saving does not end the links guests have.
      const [binding, token] = await Promise.allSettled([bind(), makeOrderToken(place(), false)]);
      if (binding.status === "rejected") {
        warnings.push(`⚠ Domain was not updated automatically (${messageOf(binding.reason)}).`);
      } else if (binding.value) {
        said.push(`Domain mapped to view: ${binding.value.host} → ${binding.value.viewId}`);
      }
      if (token.status === "rejected") {
        warnings.push(`⚠ Could not auto-ensure token (${messageOf(token.reason)}).`);
      } else if (token.value.token) show(token.value.token);
      // A token comes back just when it was newly made. One that existed before, or a failed
      // request, leads to the hint to generate a link.
      const isNew = token.status === "fulfilled" && Boolean(token.value.token);
      said.push(
        isNew
          ? "A token link for this view was generated in the output field."
          : "If customers use token links, click Generate Link for this view.",
      );
      return [...said, ...warnings];
    },

    content(view) {
      // `origin()` is never empty, so there is a full address to parse even before a link is made.
      // For a host open to everyone the text is empty, and no notice appears.
      const reach = ONLY_HERE[reachOf(new URL(link || origin()).host)];
      // Ties a button to a named step, so it shows as busy while that step runs. Until the
      // document is read it is disabled with the reason.
      const step = (name: string, work: () => Promise<void>) => ({
        busy: steps.isRunning(name),
        disabled: view ? undefined : "The menu's settings are still being read.",
        onTap: () => void steps.run(name, work),
      });
      return html`<h3>Public Order Link (token-based)</h3>
        <p class="setting-note">
          Share this link with customers so they can place online orders without a custom domain.
        </p>
        <div class="ui-input">
          <input
            id="onlineOrderLinkOutput"
            readonly
            aria-label="Public order link"
            placeholder=${placeholderFor(view)}
            .value=${link}
            @focus=${({ target }: Event) => (target as HTMLInputElement).select()}
          />
        </div>
        ${link && reach ? notice("warn", reach) : nothing}
        <div class="online-acts">
          ${button({ id: "generateOnlineOrderLinkBtn", label: "Generate / Rotate Link", ...step("link", generate) })}
          ${button({ id: "copyOnlineOrderLinkBtn", label: "Copy", onTap: () => void copy() })}
        </div>
        ${textField({
          label: "Bind domain (root /):",
          name: "onlineOrderDomainInput",
          placeholder: "order.example.com",
          value: typedHost ?? host(),
          onInput(typed) {
            typedHost = typed;
            redraw();
          },
        })}
        <div class="online-acts">
          ${button({ id: "bindOnlineOrderDomainBtn", label: "Bind Domain to This View", ...step("domain", bind) })}
        </div>`;
    },
  };
}

/**
 * The token cannot be read back after the page is left, so an empty field has to say whether a
 * link exists.
 */
function placeholderFor(view: Record<string, unknown> | undefined): string {
  if (!view) return "Click Generate Link to create a link for this view";
  return hasOrderLink(view)
    ? "Token exists. Click Generate/Rotate to create a new link."
    : "Generate a link to show it here";
}
