import { hooks } from "../../metal/registries"
import type { Item } from "../classes/item"
import type { UserId } from "../model/item-record"

declare module "../classes/item" {
  interface Metadata {
    /** On a shared item: user id or e-mail key → name. */
    participants?: Record<string, string>
    /** On a copy: user id → name of those whom its text mentions. They may have no part in any list that stays. */
    mentioned?: Record<string, string>
  }
}

/** User id as text, or e-mail key → name. The names are plain text that other people chose. */
export type Names = ReadonlyMap<string, string>

declare module "../../metal/keys" {
  interface HookValues {
    "item:participants": Item
    "app:userNames": undefined
    /** The share dialog has invited somebody. It runs this inside its operation batch. */
    "sharing:email:added": { item: Item; email: string }
    /** `userId` is there when the invited person had joined. */
    "sharing:email:removed": { item: Item; email: string; userId?: UserId | null }
  }
  interface HookAnswers {
    "item:participants": Names
    "app:userNames": Names
  }
}

const nobody: Names = new Map()

/** The people of all shared items from this one upward: users by rising id, then those who are only invited. */
export const getParticipants = (item: Item): Names => hooks("item:participants", item, nobody)

/** The names of everybody who takes part in anything that the page has open. */
export const getUserNames = (): Names => hooks("app:userNames", undefined, nobody)

/** Stands for an invited address without showing it to the other participants. */
export function hashedEmailKey(email: string): string {
  let hash = 0
  for (let index = 0; index < email.length; index++) hash = (Math.imul(hash, 31) + email.charCodeAt(index)) | 0
  return `d_${hash}`
}

/** An older form of the key: looked for and removed, never written. */
export const plainEmailKey = (email: string): string => `d_${email}`

export const isEmailKey = (key: string): boolean => key.startsWith("d_")
