export interface BrowserPort {
  /** Shows an address outside the page. `onClose` runs when the user has closed it, where the platform can tell. */
  open(address: string, options?: { onClose?: () => void }): void
}

export interface FilesPort {
  /** To be called in the press that asks for it, though the address may come later. */
  openUrl(coming: Promise<string>): Promise<void>
  downloadUrl(address: string, name: string): void
  saveText(text: string, name: string): void
  download(address: string, name: string, options?: Record<string, unknown>): void
  downloadAttachment(address: string, name: string): void
}

/** What differs between the shells that the page runs in. The platform providers fill it in. */
export const Platform = {
  scroll: { enable: () => {}, disable: () => {} },
  push: {
    isPermissionGranted: async () => false,
    getToken: async () => "",
  },
  browser: {} as BrowserPort,
  files: {} as FilesPort,
}
