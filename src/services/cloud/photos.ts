import { MINUTE } from "../../base/time";
import { awaitAnswer } from "./branch";
import { storePicture } from "./pictures";

/** Photos that somebody has chosen, taken or dropped: a camera's are far larger than a screen shows them. */

const LARGEST = 10 * 1024 * 1024;

interface PhotoPlace {
  /** "new-panel-card-images", and below it whose photo it is; each with the word that stands for an empty one. */
  folder: string;
  below: readonly (readonly [name: string, usual: string])[];
  /** Of a file without a name. */
  usual: string;
  /** In pixels, of its longer side. */
  longest: number;
}

/** Answers the address at which everybody sees it. Fails with a sentence for the person. */
export async function storePhoto(
  photo: File | undefined,
  { folder, below, usual, longest }: PhotoPlace,
): Promise<string> {
  if (!photo) throw new Error("No file selected");
  if (photo.type !== "" && !photo.type.startsWith("image/")) throw new Error("Please choose an image file.");
  const small = await shrink(photo, longest);
  if (small.size > LARGEST) throw new Error("Image is too large. Please choose an image under 10 MB.");
  const folders = below.map(([name, usual]) => cleaned(name, usual));
  const path = [folder, ...folders, `${Date.now()}_${cleaned(photo.name, usual)}`].join("/");
  // the kit itself would try for ten minutes
  return awaitAnswer(storePicture(path, small), MINUTE);
}

function cleaned(name: string, usual: string): string {
  return name.replace(/[^\w.-]+/g, "_").replace(/^_+|_+$/g, "") || usual;
}

const refuse = () => {
  throw new Error("This picture cannot be read. Choose another one, or save it as JPEG first.");
};

/** What is small already, is drawn or moves stays as it is. */
async function shrink(photo: File, longest: number): Promise<Blob> {
  if (!/^image\/(jpeg|png|webp|bmp|avif)$/.test(photo.type)) {
    const picture = new Image();
    picture.src = URL.createObjectURL(photo);
    // guests' browsers show no more than this one: a telephone's own kind of photo would be a gap in the menu
    await picture
      .decode()
      .catch(refuse)
      .finally(() => URL.revokeObjectURL(picture.src));
    return photo;
  }
  const picture = await createImageBitmap(photo).catch(refuse);
  const scale = Math.min(1, longest / Math.max(picture.width, picture.height));
  const canvas = document.createElement("canvas");
  canvas.width = Math.max(1, Math.round(picture.width * scale));
  canvas.height = Math.max(1, Math.round(picture.height * scale));
  const context = canvas.getContext("2d")!;
  context.imageSmoothingQuality = "high";
  context.drawImage(picture, 0, 0, canvas.width, canvas.height);
  picture.close();
  const type = photo.type !== "image/jpeg" && isSeeThrough(context) ? "image/png" : "image/jpeg";
  const small = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, type, 0.86));
  return small && small.size < photo.size ? small : photo;
}

function isSeeThrough(context: CanvasRenderingContext2D): boolean {
  const { data } = context.getImageData(0, 0, context.canvas.width, context.canvas.height);
  for (let at = 3; at < data.length; at += 4) if (data[at]! < 255) return true;
  return false;
}
