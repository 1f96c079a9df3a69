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
export { keepOnPage, onceLeft, placeAfter, placeBeside, settle, settleAfterCaret } from "./staying-rows"
export { beforeTypingGoesOn, ignoreKeysOfLostList, noteUnsentWords, spareTextAtCaret } from "./type-on"
export { placeIn, putCaret } from "./written-place"
