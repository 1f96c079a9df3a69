/*
 * Short questions about the user in the app state. The two yes-or-no readers answer false until
 * that state is initialized; the others read it without asking.
 */
import { getAppState, isAppStateInitialized } from "../state/store"

export function isLoggedIn(): boolean {
  return isAppStateInitialized() && getAppState().user.id !== -1
}

export function isTeamMember(): boolean {
  return isAppStateInitialized() && Boolean(getAppState().user.team)
}

export function getUserEmail(): string {
  return getAppState().user.email
}

export function getUserId(): number {
  return getAppState().user.id
}

export function getUserIdText(): string {
  return String(getUserId())
}

export function getUserDisplayName(): string {
  const { user } = getAppState()
  if (!user) return ""
  return user.fullName || user.email?.split("@")[0] || "Anonymous"
}
