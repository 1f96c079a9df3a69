export {
  getWrittenItem,
  getWrittenPlace,
  holdsCaret,
  isPageThere,
  lendCaret,
  returnCaret,
  writesElsewhere,
} from "./lent-caret"
export { goOnBeside, notePlace, openAround, returnTo, withSurroundings } from "./return-caret"
export { focusAfter, focusBefore, keepOnPage, settle, settleAfterCaret } from "./staying-rows"
export { beforeTypingGoesOn, ignoreKeysOfLostList, noteUnsentWords, spareTextAtCaret } from "./type-on"
export { placeIn, putCaret } from "./written-place"
