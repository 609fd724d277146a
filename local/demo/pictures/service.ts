import type { Call, Service } from "../../http";
import { BRUNCH_DISHES } from "../menu/brunch-dishes";
import { DISHES, idOf } from "../menu/dishes";
import { drawDish } from "./drawings";

const FOLDER = "/demo/pictures/";

/** Without a host, so that it opens on every page and device. */
export const pictureAddress = (dish: { name: string }) => `${FOLDER}${idOf(dish.name)}.svg`;

const isPicture = ({ url }: Call) => url.pathname.startsWith(FOLDER);

/** The pictures on the demo restaurant's menu cards. */
export const demoPictures: Service = {
  name: "demo pictures",
  takes: isPicture,
  isForGuests: isPicture,
  answer({ url, response }) {
    const dish = [...DISHES, ...BRUNCH_DISHES].find(
      (candidate) => pictureAddress(candidate) === url.pathname,
    );
    if (!dish) return void response.writeHead(404).end();
    response.writeHead(200, { "content-type": "image/svg+xml", "cache-control": "max-age=86400" });
    response.end(drawDish(dish.picture));
  },
};
