import { type ComponentType, type Dispatch, type ReactNode, type SetStateAction, useState } from "react"

export interface StepProps<S> {
  /** What the steps have learnt so far. */
  state: S
  setState: Dispatch<SetStateAction<S>>
  /** The last step stays. */
  next: () => void
  /** Absent on the first step. */
  prev?: () => void
  onSequenceSuccess: () => void
  close: () => void
}

interface SequenceProps<S> {
  /** Called with the index of the step that was left. */
  close?: (step: number) => void
  onSuccess?: () => void
  initialState?: S
  /** Drawn above the step. */
  children?: (step: number) => ReactNode
}

/** A component that shows one step at a time, with one record of state for all. */
export function createStepSequence<S = Record<string, any>>(steps: ComponentType<StepProps<S>>[]) {
  return function StepSequence({ close, onSuccess, initialState, children }: SequenceProps<S>) {
    const [state, setState] = useState<S>(initialState ?? ({} as S))
    const [step, setStep] = useState(0)
    const Step = steps[step]!
    return (
      <>
        {children?.(step)}
        <Step
          state={state}
          setState={setState}
          next={() => setStep(step => Math.min(step + 1, steps.length - 1))}
          prev={step > 0 ? () => setStep(step => Math.max(step - 1, 0)) : undefined}
          onSequenceSuccess={() => onSuccess?.()}
          close={() => close?.(step)}
        />
      </>
    )
  }
}
