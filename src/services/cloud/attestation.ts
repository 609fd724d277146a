import type { FirebaseApp } from "firebase/app";
import { initializeAppCheck, ReCaptchaEnterpriseProvider } from "firebase/app-check";
import { MINUTE } from "../../base/time";
import { delay } from "../../base/wait";

interface Captcha {
  enterprise?: { ready(callback: () => void): void };
}

/**
 * From now on requests say that they come from our own screens. The kit holds every request back while it waits
 * for the outside script, for ever where that is blocked, so it starts only once the script is there.
 */
export async function startAttestation(app: FirebaseApp, siteKey: string): Promise<void> {
  while (!(await loadScript("https://www.google.com/recaptcha/enterprise.js"))) await delay(5 * MINUTE);
  const { grecaptcha } = globalThis as { grecaptcha?: Captcha };
  grecaptcha?.enterprise?.ready(() => {
    const provider = new ReCaptchaEnterpriseProvider(siteKey);
    initializeAppCheck(app, { provider, isTokenAutoRefreshEnabled: true });
  });
}

function loadScript(address: string): Promise<boolean> {
  const script = document.createElement("script");
  script.src = address;
  document.head.append(script);
  return new Promise((resolve) => {
    script.onload = () => resolve(true);
    script.onerror = () => {
      script.remove();
      resolve(false);
    };
  });
}
