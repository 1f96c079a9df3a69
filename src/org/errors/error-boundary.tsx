import { Component, type ErrorInfo, type PropsWithChildren, type ReactNode } from "react"
import { reportLog } from "./report"

type Props = PropsWithChildren<{ fallback?: (error: Error) => ReactNode }>

/** Keeps a component that fails while rendering from taking the page along. */
export class ErrorBoundary extends Component<Props, { error: Error | null }> {
  override state = { error: null as Error | null }

  static getDerivedStateFromError(error: Error) {
    return { error }
  }

  override componentDidCatch(error: Error, { componentStack }: ErrorInfo) {
    reportLog(componentStack)
    reportLog(error)
  }

  override render(): ReactNode {
    const { error } = this.state
    if (error) return this.props.fallback?.(error) ?? null
    return this.props.children
  }
}
