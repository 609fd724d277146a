import {
  connectStorageEmulator,
  type FirebaseStorage,
  getDownloadURL,
  getStorage,
  ref,
  uploadBytes,
} from "firebase/storage";
import { readSettings } from "../platform/settings";
import { getCloud } from "./client";
import { localAddress } from "./local";

let storage: FirebaseStorage | undefined;

/** Uploads a picture and gives the address at which everybody sees it. Fails with the cloud's own message. */
export async function storePicture(path: string, picture: Blob): Promise<string> {
  storage ??= connect();
  const contentType = picture.type || "image/jpeg";
  const { ref: stored } = await uploadBytes(ref(storage, path), picture, { contentType });
  return getDownloadURL(stored);
}

function connect(): FirebaseStorage {
  const made = getStorage(getCloud().app);
  const { hostname, port } = localAddress();
  if (readSettings().localCloud) connectStorageEmulator(made, hostname, Number(port || 80));
  return made;
}
