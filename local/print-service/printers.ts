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
