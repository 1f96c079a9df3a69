/**
 * What keeps the machine from storing anything, in words for whoever runs the service; nothing for other errors. They
 * pass when there is room again, or when the folder is mended.
 */
export function storageProblem(error: unknown): string | undefined {
  const code = String((error as { code?: unknown } | undefined)?.code)
  if (/^(SQLITE_FULL|ENOSPC|EDQUOT)/.test(code)) {
    return "The disk is full. Nothing is lost: pages keep their changes until there is room for them."
  }
  if (/^SQLITE_(CORRUPT|NOTADB)/.test(code)) return `The database is damaged. ${howToRestore}`
  if (/^(SQLITE_(IOERR|CANTOPEN|READONLY|PERM|NOMEM)|EACCES|EPERM|EROFS|EIO|EMFILE|ENFILE|EEXIST|ENOTDIR)/.test(code)) {
    return `The data folder, or a file in it, can't be read or written (${code}). Pages keep their changes until it can.`
  }
  return undefined
}

// The log of the damaged file, left beside a whole one, would damage that too.
export const howToRestore =
  'Stop the service, move the files plorin.db, plorin.db-wal and plorin.db-shm out of the data folder, and copy the file of its folder "copies" whose name comes last to plorin.db.'
