import { storePicture } from "../../../../services/cloud/pictures";

const LARGEST = 10 * 1024 * 1024;

/** Answers the address at which kiosks find it. */
export async function storeStarterPhoto(branch: string, photo: File): Promise<string> {
  if (photo.type !== "" && !photo.type.startsWith("image/")) throw new Error("Please choose an image file.");
  if (photo.size > LARGEST) throw new Error("Image is too large. Please choose an image under 10 MB.");
  const folder = cleaned(branch, "branch");
  return storePicture(
    `kiosk-starter-photos/${folder}/${Date.now()}_${cleaned(photo.name, "starter")}`,
    photo,
  );
}

function cleaned(name: string, usual: string): string {
  return name.replace(/[^\w.-]+/g, "_").replace(/^_+|_+$/g, "") || usual;
}
