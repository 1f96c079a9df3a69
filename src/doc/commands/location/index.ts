export * from "./history"
export { Location } from "./location"
export type { LocationChangeSubscription } from "./location-events"
export { addressForOthers, addressToStore, isOurDomainLink, leadsIntoOutline } from "./own-address"
export {
  getSearchBatchSizeFromLastSavedClientViewStateForCurrentLocation,
  rememberViewState,
  restoreLastSavedClientViewStateForCurrentLocation,
  savedViewState,
  startSavingViewStates as notifyWindowFocus,
} from "./saved-view-states"
