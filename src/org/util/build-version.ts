/** The version that users see, in the settings and on the service's download pages. */
export const BUILD_VERSION = { formatted: "4.0.2303201533", beta: false }
