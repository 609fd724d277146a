/** What a job may do besides printing; the services are told, and everything else is taken out before. */
export interface Permissions {
  allowDrawerKick: boolean;
  allowCutCommand: boolean;
}

export type Sent = { success: true; message: string } | Refusal;
export interface Refusal {
  success: false;
  error: string;
}
