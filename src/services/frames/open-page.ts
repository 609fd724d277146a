/** Beside this screen. A browser that lets no window open shows `instead` in place of this screen. */
export function openPage(address: string, instead = address): void {
  const opened = open(address, "_blank");
  if (opened) opened.opener = null;
  else location.assign(instead);
}
