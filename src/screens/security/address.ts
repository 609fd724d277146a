/** The dialogs that the address asks for: `employees=1`, `customers=1`, or one by its name in `tab` or `open`. */
export function readAskedDialogs(search: string): { employees: boolean; customers: boolean } {
  const parameters = new URLSearchParams(search);
  const read = (name: string) => parameters.get(name)?.trim() ?? "";
  const tab = (read("tab") || read("open")).toLowerCase();
  const isAsked = (name: string) => !["", "0"].includes(read(name)) || tab === name || `${tab}s` === name;
  return { employees: isAsked("employees"), customers: isAsked("customers") };
}
