/** A printer of the restaurant: installed on the counter's computer, or reached over the network. */
export interface Printer {
  name: string;
  /** "192.168.1.50:9100"; nothing for a printer that is plugged in. */
  address?: string;
  /** In millimetres. */
  paperWidth: number;
}

export const RESTAURANT_PRINTERS: Printer[] = [
  { name: "Counter Receipt", paperWidth: 80 },
  { name: "Bar", paperWidth: 58 },
  { name: "Save as PDF", paperWidth: 80 },
  { name: "Kitchen", address: "192.168.1.50:9100", paperWidth: 80 },
  { name: "Fryer", address: "192.168.1.51:9100", paperWidth: 58 },
];
