import { storePhoto } from "../../../../services/cloud/photos";

/** Answers the address at which kiosks find it. */
export const storeStarterPhoto = (branch: string, photo: File): Promise<string> =>
  storePhoto(photo, {
    folder: "kiosk-starter-photos",
    below: [[branch, "branch"]],
    usual: "starter",
    longest: 2_000,
  });
