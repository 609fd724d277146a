/** What the guide says. A part between <b> and </b> is shown in bold. */
interface GuideTexts {
  /**
   * Of the four languages only Arabic is "rtl". The values are those of the HTML `dir` attribute.
   */
  dir: "ltr" | "rtl";
  /**
   * The language's name in that language itself, so that a reader finds his own whichever one is
   * shown.
   */
  langLabel: string;
  exampleCaption: string;
  /**
   * It stands outside both parts because it belongs to neither alone. The English permission texts
   * name this button in bold, so its label and those sentences change together.
   */
  btnSettings: string;
  /**
   * The last English step of `location_off` names this label word for word.
   */
  btnRecheck: string;
  /**
   * For the app's own permission. Android keeps it apart from the Location switch of the whole
   * device, so either can be missing while the other is there.
   */
  permission: {
    title: string;
    /**
     * English, Spanish and Chinese set their "not" in bold, Arabic has no marks here: whatever
     * draws it has to take text with and without them.
     */
    subtitle: string;
    stepsTitle: string;
    /**
     * Each entry brings its own number, such as "Step 1:" or "Paso 1:", so a list that numbers its
     * items would count twice. The order matters: the third step is the way out when the popup of
     * the second does not appear. The type sets no length; each translation has three.
     */
    steps: string[];
    /**
     * This and the line below it are short and without bold marks in each language.
     */
    svgDialogTitle: string;
    svgDialogSub: string;
    /**
     * The first step calls this button "green" in all four languages instead of naming it. Another
     * colour makes all four sentences wrong.
     */
    btnAllow: string;
    /**
     * The choice keeps its English words, "While using the app", in each translation, just as in
     * the second step. Change both places together.
     */
    statusWaiting: string;
    statusGranted: string;
    /**
     * Android stops showing its popup once somebody has refused repeatedly, so this text points to
     * the settings, where the permission can still be given.
     */
    statusDenied: string;
    /**
     * This is about the settings of the app, whereas `statusOpeningLoc` is about those of the
     * device's Location.
     */
    statusOpeningSettings: string;
  };
  /**
   * For the switch of the whole device. Allowing the app its permission does not turn it on, so
   * these steps lead to another settings page and have no text for "granted".
   */
  location_off: {
    title: string;
    subtitle: string;
    stepsTitle: string;
    /**
     * The last step sends the reader back to check again, since the switch is turned outside the
     * app.
     */
    steps: string[];
    svgTurnOn: string;
    btnOpenLoc: string;
    statusOpeningLoc: string;
  };
}

/**
 * A new code here does not compile until `COPY` has a full set of texts for it. "es_mx" is a key
 * and no language tag: `Intl` throws on the underscore and wants "es-MX".
 */
export type Language = "en" | "ar" | "es_mx" | "zh";

/**
 * Being a `Language`, it is sure to have an entry in `COPY`, so a fallback to it needs no further
 * check.
 */
export const DEFAULT_LANG: Language = "en";

/**
 * `Readonly` keeps only the four entries from being replaced, and only at compile time. The texts
 * and `steps` arrays inside are shared by all who import them, so copy a list before changing it.
 */
export const COPY: Readonly<Record<Language, GuideTexts>> = {
  en: {
    dir: "ltr",
    langLabel: "English",
    exampleCaption: "EXAMPLE",
    btnSettings: "Open Settings",
    btnRecheck: "Check again",
    permission: {
      title: "Allow Location for card payments",
      subtitle: "Required once for the card reader. We do <b>not</b> track your location.",
      stepsTitle: "What to do",
      steps: [
        "<b>Step 1:</b> Tap the green button below.",
        "<b>Step 2:</b> When Android asks, choose <b>While using the app</b> (see picture).",
        "<b>Step 3:</b> If no popup appears, tap <b>Open Settings</b> and allow Location manually.",
      ],
      svgDialogTitle: "Allow Location?",
      svgDialogSub: "Needed for card reader",
      btnAllow: "Allow Location",
      statusWaiting: "Waiting for Android popup — choose <b>While using the app</b>...",
      statusGranted: "✓ Location allowed. Thank you!",
      statusDenied: "No permission yet. Tap <b>Open Settings</b> if the popup did not appear.",
      statusOpeningSettings: "Opening app settings...",
    },
    location_off: {
      title: "Turn ON Location on this tablet",
      subtitle: "Android Location must be ON for the card reader to work.",
      stepsTitle: "What to do",
      steps: [
        "<b>Step 1:</b> Tap <b>Open Location Settings</b> below.",
        "<b>Step 2:</b> Turn the Location switch <b>ON</b>.",
        "<b>Step 3:</b> Come back to Corvanta and tap <b>Check again</b>.",
      ],
      svgTurnOn: "Turn ON Location",
      btnOpenLoc: "Open Location Settings",
      statusOpeningLoc: "Opening Location settings — turn the switch ON...",
    },
  },
  ar: {
    dir: "rtl",
    langLabel: "عربي",
    exampleCaption: "مثال",
    btnSettings: "افتح الإعدادات",
    btnRecheck: "تأكد مرة ثانية",
    permission: {
      title: "اسمح بالموقع عشان الدفع بالبطاقة يشتغل",
      subtitle: "مطلوب مرة وحدة لقارئ البطاقة. ما بنتتبع موقعك.",
      stepsTitle: "شو تعمل",
      steps: [
        "<b>١:</b> اضغط الزر الأخضر تحت.",
        "<b>٢:</b> لما يطلع سؤال أندرويد، اختر <b>While using the app</b> (شوف الصورة).",
        "<b>٣:</b> إذا ما طلع سؤال، اضغط <b>Open Settings</b> وفعّل Location يدوياً.",
      ],
      svgDialogTitle: "السماح بالموقع؟",
      svgDialogSub: "مطلوب لقارئ البطاقة",
      btnAllow: "اسمح بالموقع",
      statusWaiting: "استنى سؤال أندرويد — اختر <b>While using the app</b>...",
      statusGranted: "✓ تم السماح. شكراً!",
      statusDenied: "لسا ما انسمح. اضغط <b>Open Settings</b> إذا ما طلع السؤال.",
      statusOpeningSettings: "عم نفتح إعدادات التطبيق...",
    },
    location_off: {
      title: "شغّل الموقع (Location) على التابليت",
      subtitle: "لازم Location يكون شغال عشان قارئ البطاقة يشتغل.",
      stepsTitle: "شو تعمل",
      steps: [
        "<b>١:</b> اضغط <b>Open Location Settings</b>.",
        "<b>٢:</b> شغّل مفتاح Location.",
        "<b>٣:</b> ارجع للتطبيق واضغط <b>Check again</b>.",
      ],
      svgTurnOn: "شغّل Location",
      btnOpenLoc: "افتح إعدادات الموقع",
      statusOpeningLoc: "عم نفتح إعدادات الموقع — شغّل المفتاح...",
    },
  },
  es_mx: {
    dir: "ltr",
    langLabel: "Español",
    exampleCaption: "EJEMPLO",
    btnSettings: "Abrir ajustes",
    btnRecheck: "Revisar otra vez",
    permission: {
      title: "Activa la ubicación pa' cobrar con tarjeta",
      subtitle: "Nomás se pide una vez pa' la terminal. <b>No</b> andamos rastreando a nadie.",
      stepsTitle: "Qué hacer",
      steps: [
        "<b>Paso 1:</b> Pícale al botón verde de abajo.",
        "<b>Paso 2:</b> Cuando salga el mensaje de Android, elige <b>While using the app</b> (mira la imagen).",
        "<b>Paso 3:</b> Si no sale nada, pícale a <b>Open Settings</b> y activa Ubicación a manita.",
      ],
      svgDialogTitle: "¿Permitir ubicación?",
      svgDialogSub: "Pa' la terminal de tarjeta",
      btnAllow: "Permitir ubicación",
      statusWaiting: "Espérate el mensaje de Android — elige <b>While using the app</b>...",
      statusGranted: "✓ ¡Listo! Ya quedó la ubicación.",
      statusDenied: "Todavía no. Si no salió el mensaje, pícale a <b>Open Settings</b>.",
      statusOpeningSettings: "Abriendo ajustes de la app...",
    },
    location_off: {
      title: "Prende la ubicación en la tablet",
      subtitle: "La ubicación del sistema tiene que estar <b>ON</b> pa' que jale la terminal.",
      stepsTitle: "Qué hacer",
      steps: [
        "<b>Paso 1:</b> Pícale a <b>Open Location Settings</b>.",
        "<b>Paso 2:</b> Prende el switch de Ubicación.",
        "<b>Paso 3:</b> Regresa a Corvanta y pícale a <b>Check again</b>.",
      ],
      svgTurnOn: "Prende Ubicación",
      btnOpenLoc: "Abrir ajustes de ubicación",
      statusOpeningLoc: "Abriendo ajustes — prende el switch...",
    },
  },
  zh: {
    dir: "ltr",
    langLabel: "中文",
    exampleCaption: "示例",
    btnSettings: "打开设置",
    btnRecheck: "再检查",
    permission: {
      title: "请允许位置权限，刷卡才能用",
      subtitle: "刷卡机只需要设置一次。我们<b>不会</b>追踪你的位置。",
      stepsTitle: "怎么做",
      steps: [
        "<b>第 1 步：</b>点下面绿色按钮。",
        "<b>第 2 步：</b>安卓弹出提示时，选 <b>While using the app</b>（看右边图）。",
        "<b>第 3 步：</b>如果没弹出，点 <b>Open Settings</b>，手动打开位置权限。",
      ],
      svgDialogTitle: "允许位置权限？",
      svgDialogSub: "刷卡机需要",
      btnAllow: "允许位置",
      statusWaiting: "等安卓弹窗——请选择 <b>While using the app</b>...",
      statusGranted: "✓ 已允许，谢谢！",
      statusDenied: "还没允许。如果没弹窗，请点 <b>Open Settings</b>。",
      statusOpeningSettings: "正在打开应用设置...",
    },
    location_off: {
      title: "请打开平板的位置服务",
      subtitle: "系统位置必须打开，刷卡机才能连上。",
      stepsTitle: "怎么做",
      steps: [
        "<b>第 1 步：</b>点 <b>Open Location Settings</b>。",
        "<b>第 2 步：</b>把位置开关打开。",
        "<b>第 3 步：</b>回到 Corvanta，点 <b>Check again</b>。",
      ],
      svgTurnOn: "打开位置",
      btnOpenLoc: "打开位置设置",
      statusOpeningLoc: "正在打开位置设置——请打开开关...",
    },
  },
};
