/*
 * Lets a card be dragged to another cell of its own grid. The press gives nothing unless the card
 * stands directly in a cell grid. Once lifted, the card follows the pointer while a marker shows
 * the cell below it; a drop clears both and saves the new cell, a cancel just clears them.
 */
import { boxOf } from "../../../../ui/box";
import type { Press } from "../../../../ui/drags";
import { moveCard } from "../../layout/arrange";
import { tellSaving } from "../tell";

/** A card that follows the pointer, and the cell of its level that it would take. */
export function pressCard(card: HTMLElement, { clientX, clientY }: PointerEvent): Press | undefined {
  const grid = card.parentElement;
  if (!grid?.classList.contains("m2p-cell-grid")) return undefined;
  return {
    slack: 6,
    lift() {
      const { cardId: id = "", customizationId: group } = card.dataset;
      // The element right before the card travels with it, so both are lifted and both are put
      // back.
      const parts = [card, card.previousElementSibling as HTMLElement];
      const target = document.createElement("i");
      target.className = "m2p-drop-target";
      const put = () => {
        target.remove();
        for (const part of parts) {
          part.classList.remove("lifted");
          part.style.translate = "";
        }
      };
      for (const part of parts) part.classList.add("lifted");
      return {
        move(pointer) {
          const way = [pointer.clientX - clientX, pointer.clientY - clientY];
          // Pointer ways are divided by the zoom: at a zoom of 2, a way of 30px becomes a shift of
          // 15px.
          for (const part of parts)
            part.style.translate = way.map((px) => `calc(${px}px / var(--zoom))`).join(" ");
          const cell = cellUnder(grid, pointer);
          // Grid lines count from 1: row 0, column 2 becomes "1 / 3".
          if (cell) target.style.gridArea = `${cell.row + 1} / ${cell.column + 1}`;
          if (!cell) target.remove();
          else if (!target.isConnected) grid.append(target);
        },
        drop(pointer) {
          put();
          // Cells are numbered row by row: row 1, column 2 of 5 columns is cell 7.
          const cell = cellUnder(grid, pointer);
          // somebody may have deleted it meanwhile
          if (cell && card.isConnected)
            tellSaving(moveCard(grid.id, { id, group }, cell.row * cell.columns + cell.column));
        },
        cancel: put,
      };
    },
  };
}

/** Nothing outside of the grid: a card stays on its level. */
export function cellUnder(grid: HTMLElement, pointer: { clientX: number; clientY: number }) {
  const { left, top, width, height } = boxOf(grid);
  // A count that is missing or zero is taken as 1.
  const count = (name: string) => Number(grid.style.getPropertyValue(name)) || 1;
  const [columns, rows] = [count("--m2-cols"), count("--m2-rows")];
  // In a grid 400px wide with 5 columns, 170px from the left is 2.125, so column 2.
  const column = Math.floor(((pointer.clientX - left) / width) * columns);
  const row = Math.floor(((pointer.clientY - top) / height) * rows);
  // The right and bottom edges themselves are outside already.
  const isInside = column >= 0 && column < columns && row >= 0 && row < rows;
  return isInside ? { column, row, columns } : undefined;
}
