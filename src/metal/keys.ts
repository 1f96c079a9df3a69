import type { ReactNode } from "react"

/**
 * The typed tables behind the registries. Each feature adds its keys beside the code that owns them:
 *
 * ```ts
 * declare module "../../metal/keys" {
 *   interface Services { undo: UndoService }
 * }
 * ```
 *
 * A misspelt key then fails the type check instead of the user.
 */

/** Service key → what `ioc` resolves it to. */
// biome-ignore lint/suspicious/noEmptyInterface: filled by the features
export interface Services {}

/** Hook name → the value that its steps pass on. */
// biome-ignore lint/suspicious/noEmptyInterface: filled by the features
export interface HookValues {}

/** Slot name → the props that its decorators and its fallback are given. */
// biome-ignore lint/suspicious/noEmptyInterface: filled by the features
export interface SlotProps {}

/** "Subject/verb" → the payload of the notification. */
// biome-ignore lint/suspicious/noEmptyInterface: filled by the features
export interface ReactorEvents {}

/** Top-level configuration key → its value. */
// biome-ignore lint/suspicious/noEmptyInterface: filled by the features
export interface Configuration {}

export type ServiceKey = keyof Services & string
export type HookName = keyof HookValues & string
export type SlotName = keyof SlotProps & string

export type HookStep<V> = (value: V, next: (value?: V) => any) => any
export type SlotDecorator<P> = (props: P, next: (props?: P) => ReactNode) => ReactNode
