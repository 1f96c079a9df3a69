export * from "./history"
export { Location } from "./location"
export { addressForOthers, addressToStore, isOurDomainLink, leadsIntoOutline } from "./own-address"
export {
  rememberViewState,
  restoreLastSavedClientViewStateForCurrentLocation,
  savedViewState,
  startSavingViewStates as notifyWindowFocus,
} from "./saved-view-states"
