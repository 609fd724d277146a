import { render } from "lit-html";
import { expect, test } from "vitest";
import { UnsentWrite } from "../../../services/cloud/branch";
import { changedFields, createForm } from "./form";

/** A form over what the branch has stored, with a cloud that does as the test says. */
function openForm() {
  const form = createForm<{ tips: string; photo: string }>(() => draw());
  const draw = () => render(form.actions({ label: "Save", onTap() {} }), document.body);
  const says = () => document.querySelector(".setting-status")!;
  const stored = { tips: "10", photo: "a" };
  const save = (write: (another: Promise<void>) => Promise<unknown>) =>
    form.save({ name: "The settings", done: "✅ Saved.", write });
  return { form, stored, says, save };
}

test("what is corrected during a save is saved after it, once somebody asks for that", async () => {
  const { form, stored, says, save } = openForm();
  const saved: unknown[] = [];
  const write = async (another: Promise<void>) => {
    saved.push(form.values(stored));
    // a second tap of the same finger is no second save
    if (saved.length === 1) void save(write);
    if (saved.length > 1) return;
    form.type({ tips: "12" });
    form.say("The platform is told.");
    expect(says().textContent).toBe("Not saved yet.");
    void save(write);
    // a platform that is silent about the first one holds up no correction
    await another;
  };
  form.type({ tips: "15", photo: "b" });
  await save(write);
  expect(saved).toEqual([
    { tips: "15", photo: "b" },
    { tips: "12", photo: "a" },
  ]);
  expect(says().className).toContain("done");
  expect(form.values(stored)).toEqual(stored);
});

test("a refusal leaves what was typed, and another person's change shows in all other fields", async () => {
  const { form, stored, says, save } = openForm();
  form.type({ tips: "15" });
  await save(() => Promise.reject(new Error("The cloud refuses this.")));
  expect(says().className).toContain("failed");
  expect(form.values({ ...stored, photo: "b" })).toEqual({ tips: "15", photo: "b" });
  const shown = form.values({ ...stored, photo: "b" });
  expect(changedFields({ ...stored, photo: "b" }, shown)).toEqual({ tips: "15" });

  // typed while the save was on its way: that is not in it
  await save(async () => form.type({ photo: "c" }));
  expect(says().textContent).toBe("Not saved yet.");
  expect(form.values(stored)).toEqual({ tips: "10", photo: "c" });
});

test.each([
  ["takes it", () => Promise.resolve(), "done", "Saved at"],
  [
    "refuses it",
    () => Promise.reject(new Error("No.")),
    "failed",
    "The settings were not saved after all: No.",
  ],
])("a silent cloud reads otherwise than a refusal, and then %s", async (_, answer, look, text) => {
  const { form, stored, says, save } = openForm();
  let begin = () => {};
  const connection = new Promise<void>((resolve) => {
    begin = resolve;
  });
  form.type({ tips: "15" });
  await save(() => Promise.reject(new UnsentWrite(connection.then(answer))));
  expect(says().className).toContain("waiting");
  // the device's own copy has it already
  expect(form.values(stored)).toEqual(stored);
  begin();
  await expect.poll(() => says().textContent).toContain(text);
  expect(says().className).toContain(look);
});
