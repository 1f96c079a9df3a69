import type { ReactNode } from "react"
import type { Item } from "../../doc/classes/item"
import type { Reference } from "../../doc/classes/reference"
import type { DateOffer } from "../../editor/extras/dates/recognise-date"
import type { OfferedFeature } from "../../service/account/features"
import type { MessageType } from "../ports/messages"
import type { Sheet } from "../ports/shell"

/** The signed-in user. `id` -1 means that nobody is logged in. */
export interface UserRecord {
  id: number
  email: string
  firstName: string
  lastName: string
  fullName?: string
  hasPassword: boolean
  emailVerified?: boolean
  inviteLink?: string
  /** ISO text, UTC. */
  dateJoined?: string
  team?: Record<string, unknown>
  /** Given anew by each start; the service leaves this client out when it signals a change. */
  clientId?: string
}

/** A feature that the user may switch. `label` "DEV" or "LABS" marks the kind. */
export interface FeatureDescription {
  codename: FeatureName
  name: string
  description: string
  label: string
}

/** What the service offers, and experiments that it doesn't run now. Any other switch would always be off. */
export type FeatureName = OfferedFeature | "beta_redirect" | "cache_tree_requests" | "experiment_update_notifications"

/** A feature that was switched off has no value. */
export type FeatureSwitches = Partial<Record<FeatureName, boolean | undefined>>

/** The user's settings. A feature declares its keys here by `declare module`. */
export interface UserSettings {
  features: FeatureSwitches
}

export const SyncState = { Synced: 0, Syncing: 1, NotSynced: 2 } as const
export type SyncState = (typeof SyncState)[keyof typeof SyncState]

export const LeftBarMode = {
  DrawerClosed: "drawerClosed",
  /** Open over the page. */
  DrawerOpen: "drawerOpen",
  /** Docked: the page is narrowed by `leftBarWidth`. */
  AlwaysOpen: "alwaysOpen",
} as const
export type LeftBarMode = (typeof LeftBarMode)[keyof typeof LeftBarMode]

export const SearchIndexInitializationState = { NotStarted: 0, InProgress: 1, Complete: 2 } as const
export type SearchIndexInitializationState =
  (typeof SearchIndexInitializationState)[keyof typeof SearchIndexInitializationState]

export interface TagAutocomplete {
  tags: { tag: string }[]
  /** On the sheet, below the line with the tag. */
  position: readonly [left: number, top: number]
  lineHeight?: number
  /** The part of the tag that was typed so far. Only the touch search bar gives it. */
  tagString?: string
}

/** The page's view state. A change replaces the record, so fields may be compared by identity. */
export interface AppState {
  user: UserRecord
  features: FeatureDescription[]
  settings: UserSettings
  /** The zoomed item. */
  currentItem: Item | null
  /** A change draws nothing by itself. */
  mostRecentlyFocusedItem: Item | null
  searchQuery: string
  searchQueryId: number
  searchFocused: boolean
  undoRedo: [canUndo: boolean, canRedo: boolean]
  syncState: SyncState
  showCompleted: boolean
  messageType: MessageType | null
  /** Draws the top banner's message, or its way out of the page when it is no longer shown. */
  messageComponent: ((shown: boolean) => ReactNode) | null
  noticeMessageType: unknown
  noticeMessageComponent: ((shown: boolean) => ReactNode) | null
  /** The open list of tags, or of search operators in the search box. */
  tagAutocomplete: TagAutocomplete | { value: string }[] | null
  dateHelperPopover: { projectId: string; byKeyboard?: boolean } | null
  dateAutocompleteValue: DateOffer | null
  /** Location → when it was last visited, in milliseconds. Orders the starred list. */
  lastViewedTimestamps: Record<string, number>
  /** Nothing gets through to the service. */
  isOffline: boolean
  /** Why not, when it answers but refuses; empty when it can't be reached. */
  refusal: string
  /** Of the message below a phone's top bar, in pixels. */
  messageHeight: number
  mobileKeyboardShowingFor: Reference | null
  print: boolean
  pasting: boolean
  showGrids: boolean
  desktopUpdateAvailable: boolean
  /** Raised by one to make the left bar read its sections again. */
  leftBarVersion: number
  leftBarWidth: number
  leftBarMode: LeftBarMode
  leftBarSectionExpansions: Record<string, boolean>
  sheet: Sheet
  canNavigateBackward: boolean
  canNavigateForward: boolean
  desktopAppAlwaysOnTop: boolean
  searchIndexInitializationState: SearchIndexInitializationState

  // Absent until their first change
  popup?: { key: string; for: { target: any }; [detail: string]: any } | null
  itemTypePicker?: { item: Item; position: { top: number; left: number } } | null
  mobileItemMenuItem?: Item | null
}
