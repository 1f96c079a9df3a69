/*
 * Holds the sentences and small items that guides share, worded either for touch or for mouse and
 * keys. The choice is made once, while the module loads, so it cannot change afterwards, and other
 * wording takes a fresh load of the module. Only wayDownTo is a function, because each guide hangs
 * its own sections at the end of the way down; the rest are finished values.
 */
import { SHORTCUT_COMPLETE, SHORTCUT_TOGGLE_SHORTCUTS_SIDEBAR } from "../../../commands/shortcuts"
import {
  askForHelp,
  bold,
  type Child,
  Click,
  click,
  closed,
  ENTER,
  isTouch,
  key,
  open,
  SHIFT_TAB,
  TAB,
} from "./writing"

/**
 * Ends without a full stop, so that a guide can use it as a whole line or go on after it, as
 * experiment-t816.ts does with a second sentence about the arrow.
 */
export const indent = `${isTouch ? "Tap the right arrow above the keyboard" : `Press ${TAB}`} to put an item under the one above`
/**
 * "It" is the item that `indent` has just moved, so this line makes sense only beneath or after
 * that one.
 */
export const outdent = `${isTouch ? "The left arrow" : SHIFT_TAB} takes it out again`

/** Lines that several guides say alike. */
export const tryOut = {
  zoom: `${Click} any bullet to zoom in. The path at the top leads back`,
  expand: open(
    `${isTouch ? "Tap this line’s" : "Point at this line and click its"} arrow to hide or show what is under it`,
    "Hide me with the arrow above",
  ),
  type: `${Click} into any text and type. Everything saves by itself`,
  enter: `Press ${ENTER} for a new item`,
  indent: open(indent, outdent),
  drag: `${isTouch ? "Hold an item, then drag it to move it" : "Drag a bullet to move its item"}, with everything under it`,
  complete: isTouch
    ? "Swipe an item to the right to complete it"
    : `Press ${key(SHORTCUT_COMPLETE)} to complete an item`,
  shortcuts: `${isTouch ? "On a computer, press" : "Press"} ${key(SHORTCUT_TOGGLE_SHORTCUTS_SIDEBAR)} for the keyboard shortcuts`,
}

/** What Plorin is, learnt on the way down to the sections. */
export const wayDownTo = (...sections: Child[]) => [
  "Plorin is one list, and it never runs out of room.",
  "Any item can hold more items, as deep as you like.",
  `So every item is also a page: you ${click} its bullet and see nothing else.`,
  closed(
    `${Click} this bullet, too`,
    "You are two levels down, and the rest of the list is out of your way.",
    "The path at the top shows where you are, and leads back.",
    open("Here is what that is good for", ...sections),
  ),
]

/**
 * Each entry stands by itself and needs no order. Where a guide shows them as items, adding or
 * dropping one changes the number that content.test.ts expects of that guide.
 */
export const uses = [
  "Plan a project, from the goal down to the next small step",
  "Outline a book, then write it in the same place",
  "Keep the notes of every meeting where you can find them again",
  "Study for an exam: hide the answers under the questions",
  "Keep a journal, one item a day",
  "Plan a trip with the people who come along",
  "Track a job search or a house hunt on a board",
  "Collect recipes, and the shopping list that goes with them",
  "Write the handbook that your team really reads",
  "Think a hard decision through, for and against",
  "Empty your head before you go to sleep",
]

/**
 * The two belong together in this order, as "Here" in the second answers the document in the
 * first.
 */
export const comparedToDocuments = [
  "A document has one size. As it grows you scroll more, then you start another file, and soon you look for files.",
  "Here a line can grow into a chapter and fold back into a line. There are no files, and one search at home finds everything.",
]

export const nextSteps = [
  "Use it for one real thing for a week. A to-do list is enough",
  `Type ${bold("/")} in an item to see what else it can become`,
  askForHelp,
]
