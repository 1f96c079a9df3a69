/*
 * Wraps fields in a form whose `method="post"` keeps their values out of the URL if the browser
 * submits it itself.
 */
import type { FormEventHandler, PropsWithChildren } from "react"

interface Props {
  onSubmit?: FormEventHandler<HTMLFormElement>
  className?: string
}

export function Form({ onSubmit, className, children }: PropsWithChildren<Props>) {
  return (
    <form method="post" className={className} onSubmit={onSubmit}>
      {children}
    </form>
  )
}
