export {
  getWrittenItem,
  getWrittenPlace,
  hasPlaceToGoOn,
  holdsCaret,
  isPageThere,
  lendCaret,
  returnCaret,
  watchLentRow,
  writesElsewhere,
} from "./lent-caret"
export { goOnBeside, notePlace, openAround, returnTo, withSurroundings } from "./return-caret"
export { focusAfter, focusBefore, keepOnPage, settle, settleAfterCaret, spareBoardTitle } from "./staying-rows"
export { beforeTypingGoesOn, ignoreKeysOfLostList, noteUnsentWords, spareTextAtCaret } from "./type-on"
export { placeIn, putCaret } from "./written-place"
