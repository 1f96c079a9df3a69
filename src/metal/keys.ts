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

/** Hook name → what its steps answer. A hook that only notifies has no line here. */
// biome-ignore lint/suspicious/noEmptyInterface: filled by the features
export interface HookAnswers {}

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

// biome-ignore lint/suspicious/noConfusingVoidType: a step that only listens may return anything or nothing
export type HookAnswer<K extends HookName> = K extends keyof HookAnswers ? HookAnswers[K] : void
export type HookStep<K extends HookName> = (
  value: HookValues[K],
  next: (value?: HookValues[K]) => HookAnswer<K>,
) => HookAnswer<K>
/** What answers when every step has passed on: a function of the value, or the answer itself. */
export type HookDefault<K extends HookName> = ((value: HookValues[K]) => HookAnswer<K>) | HookAnswer<K>
export type SlotDecorator<P> = (props: P, next: (props?: P) => ReactNode) => ReactNode
