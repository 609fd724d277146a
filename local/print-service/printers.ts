/** A printer of the restaurant: installed on the counter's computer, or reached over the network. */
export interface Printer {
  name: string;
  /** "192.168.1.50:9100"; nothing for a printer that is plugged in. */
  address?: string;
  /** In millimetres. */
  paperWidth: number;
  /** It has no paper: what it gets becomes a file, and it always reports success. */
  makesFiles?: boolean;
}

export const RESTAURANT_PRINTERS: Printer[] = [
  { name: "Counter Receipt", paperWidth: 80 },
  { name: "Bar", paperWidth: 58 },
  { name: "Save as PDF", paperWidth: 80, makesFiles: true },
  { name: "XPS Document Writer", paperWidth: 80, makesFiles: true },
  { name: "Fax", paperWidth: 80, makesFiles: true },
  { name: "Kitchen", address: "192.168.1.50:9100", paperWidth: 80 },
  { name: "Fryer", address: "192.168.1.51:9100", paperWidth: 58 },
];
