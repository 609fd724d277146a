/** What guests can choose for a dish. The second name is for the half of the kitchen that reads Spanish. */
export interface OptionGroup {
  title: string;
  options: Option[];
  /** Something has to be chosen; there is a default then. */
  isRequired?: boolean;
  /** Most different options; 0 is no limit. */
  most: number;
  /** How often one option can be taken. */
  times?: number;
}

export interface Option {
  name: string;
  second: string;
  price: number;
  isDefault?: boolean;
  /** What order and ticket say when the default is taken off. */
  off?: { name: string; second: string };
  /** What the kitchen prepares for it, with its quantity. Other dishes and options can need the same. */
  prep?: string;
  /** Which stations make it, wherever the dish itself is made. */
  routes?: string[];
}

const option = (name: string, second: string, price = 0): Option => ({ name, second, price });
const prepared = (prep: string, made: Option): Option => ({ ...made, prep });
const preset = (name: string, second: string): Option => ({ name, second, price: 0, isDefault: true });
const included = (name: string, second: string): Option => ({
  ...preset(name, second),
  off: { name: `No ${name.toLowerCase()}`, second: `Sin ${second.toLowerCase()}` },
});

export const OPTION_GROUPS = {
  doneness: {
    title: "Doneness",
    isRequired: true,
    most: 1,
    options: [
      option("Medium rare", "Poco cocida"),
      preset("Medium", "Término medio"),
      option("Well done", "Bien cocida"),
    ],
  },
  burgerToppings: {
    title: "Comes with",
    most: 0,
    options: [
      included("Lettuce", "Lechuga"),
      included("Tomato", "Tomate"),
      included("Onion", "Cebolla"),
      included("Pickles", "Pepinillos"),
      included("House sauce", "Salsa de la casa"),
    ],
  },
  burgerExtras: {
    title: "Extras",
    most: 0,
    times: 3,
    options: [
      option("Extra patty", "Carne extra", 3.5),
      prepared("2 Bacon", option("Extra bacon", "Tocino extra", 2)),
      option("Extra cheddar", "Queso extra", 1.25),
      prepared("1 Avocado", option("Avocado", "Aguacate", 1.75)),
      prepared("1 Egg", option("Fried egg", "Huevo frito", 1.5)),
    ],
  },
  meal: {
    title: "Make it a meal",
    most: 1,
    options: [
      { ...option("Fries and soda", "Papas y refresco", 4.95), routes: ["fryer", "bar"] },
      { ...option("Sweet fries and soda", "Papas dulces y refresco", 5.95), routes: ["fryer", "bar"] },
    ],
  },
  bread: {
    title: "Bread",
    isRequired: true,
    most: 1,
    options: [
      preset("Sourdough", "Masa madre"),
      option("Whole wheat", "Pan integral"),
      option("Rye", "Centeno"),
    ],
  },
  sandwichToppings: {
    title: "Comes with",
    most: 0,
    options: [included("Lettuce", "Lechuga"), included("Tomato", "Tomate"), included("Mayo", "Mayonesa")],
  },
  bowlBase: {
    title: "Base",
    isRequired: true,
    most: 1,
    options: [
      preset("White rice", "Arroz blanco"),
      option("Brown rice", "Arroz integral"),
      option("Greens", "Hojas verdes"),
    ],
  },
  bowlExtras: {
    title: "Extras",
    most: 3,
    times: 2,
    options: [
      option("Extra chicken", "Pollo extra", 3),
      prepared("1 Avocado", option("Avocado", "Aguacate", 1.75)),
      prepared("2 Egg", option("Soft egg", "Huevo tibio", 1.5)),
      option("Chili oil", "Aceite de chile", 0.5),
    ],
  },
  dressing: {
    title: "Dressing",
    isRequired: true,
    most: 1,
    options: [
      preset("House vinaigrette", "Vinagreta de la casa"),
      option("Ranch", "Aderezo ranch"),
      option("Caesar", "Aderezo César"),
      option("No dressing", "Sin aderezo"),
    ],
  },
  saladExtras: {
    title: "Add",
    most: 2,
    options: [option("Grilled chicken", "Pollo asado", 4), option("Smoked salmon", "Salmón ahumado", 5.5)],
  },
  dips: {
    title: "Dips",
    most: 0,
    times: 4,
    options: [
      option("Ketchup", "Cátsup"),
      option("Garlic mayo", "Mayonesa de ajo", 0.75),
      option("Barbecue sauce", "Salsa barbacoa", 0.75),
    ],
  },
  ice: { title: "Ice", most: 0, options: [included("Ice", "Hielo")] },
  hotDrink: {
    title: "Milk and syrup",
    most: 0,
    times: 3,
    options: [
      option("Milk", "Leche"),
      option("Oat milk", "Leche de avena", 0.75),
      option("Vanilla", "Vainilla", 0.6),
    ],
  },
} satisfies Record<string, OptionGroup>;

export type GroupId = keyof typeof OPTION_GROUPS;
