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
export { bringIntoSight, notePlace, openAround, returnTo, withSurroundings } from "./return-caret"
export { focusAfter, focusBefore, keepOnPage, onceLeft, settle, settleAfterCaret } from "./staying-rows"
export { beforeTypingGoesOn, ignoreKeysOfLostList, noteUnsentWords, spareTextAtCaret } from "./type-on"
export { placeIn, putCaret } from "./written-place"
