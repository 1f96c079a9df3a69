/** What somebody may do with a shared item. A higher level includes the lower ones. */
export const AccessLevel = {
  READ_ACCESS: 1,
  EDIT_ACCESS: 2,
  ADMIN: 3,
  1: "READ_ACCESS",
  2: "EDIT_ACCESS",
  3: "ADMIN",
} as const
export type AccessLevel = 1 | 2 | 3
