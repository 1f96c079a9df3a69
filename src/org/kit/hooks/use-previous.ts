import { useEffect, useRef } from "react"

/** The value as it was before its latest change reached the page. */
export function usePrevious<T>(value: T): T | undefined {
  const previous = useRef<T>(undefined)
  useEffect(() => {
    previous.current = value
  }, [value])
  return previous.current
}
