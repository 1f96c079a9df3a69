/** In characters. The service insists on it, and the sign-up form says so beforehand. */
export const shortestPassword = 10
