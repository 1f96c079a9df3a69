/**
 * Holds one mail as plain data: its occasion, recipient, subject and text.
 */
export interface Mail {
  kind: "code" | "invitation" | "password" | "address" | "deletion" | "report" | "push"
  to: string
  subject: string
  text: string
}
