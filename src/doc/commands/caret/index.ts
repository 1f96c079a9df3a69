/** What becomes of keys that were meant for a row, a list or a selection that has just gone? */
export { beforeTypingGoesOn, ignoreKeysOfLostList, spareTextAtCaret } from "./late-keys"
/** Where does the user write, or will write on once he has closed what lies over the page? */
export {
  getWrittenItem,
  getWrittenPlace,
  hasPlaceToGoOn,
  holdsCaret,
  isPageThere,
  lendCaret,
  lendPlace,
  returnCaret,
  watchLentRow,
  writesElsewhere,
} from "./lent-caret"
/** Where does the caret go when others, or undo, have changed the page around it? */
export { bringIntoSight, notePlace, openAround, returnTo, withSurroundings } from "./return-caret"
/** How long does a row stay that should leave the page, and where does its caret go then? */
export { keepOnPage, onceLeft, placeAfter, placeBeside, settle, settleAfterCaret } from "./staying-rows"
/** Which words of the text at the caret has the service not heard of, when others take that text away? */
export { noteUnsentWords } from "./unsent-words"
/** Where in which text is the caret, and how does it get there again? */
export { placeIn, putCaret } from "./written-place"
