/*
 * Holds the dishes of the brunch menu in three groups, with prices and drawings, and joins them in
 * one list that shares the same objects.
 */
import { type Drawing, draw } from "../pictures/drawings";

export interface BrunchDish {
  /**
   * The card's id is made from it, so two dishes must not share a name.
   */
  name: string;
  price: number;
  picture: Drawing;
  description?: string;
}

/**
 * The brunch menu takes these by position, as it does the pancakes: a new dish in between would
 * move the pages that the others open.
 */
export const EGGS: BrunchDish[] = [
  {
    name: "Eggs Benedict",
    price: 12.5,
    picture: draw("plate", "egg", "ham"),
    description: "Two poached eggs, ham, hollandaise",
  },
  {
    name: "Shakshuka",
    price: 11.75,
    picture: draw("soup", "tomato"),
    description: "Baked in tomato, with bread",
  },
  { name: "Avocado Toast", price: 10.25, picture: draw("sandwich", "avocado", "egg") },
];

export const PANCAKES: BrunchDish[] = [
  { name: "Buttermilk Pancakes", price: 9.5, picture: draw("cake", "corn") },
  { name: "Chocolate Pancakes", price: 10.75, picture: draw("cake", "chocolate") },
  { name: "Strawberry Waffle", price: 10.5, picture: draw("pie", "strawberry") },
];

export const HOT_DRINKS: BrunchDish[] = [
  { name: "Flat White", price: 3.75, picture: draw("mug", "milk") },
  { name: "Espresso", price: 2.75, picture: draw("mug", "coffee") },
];

export const BRUNCH_DISHES = [...EGGS, ...PANCAKES, ...HOT_DRINKS];
