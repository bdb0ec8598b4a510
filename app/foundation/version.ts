import { version } from '../../package.json'

const stamp = globalThis.document?.querySelector<HTMLMetaElement>('meta[name="build-version"]')

/**
 * The version of the running build. It stands in the entry page and not in the code, so that a new build leaves the
 * files unchanged in which nothing else has changed.
 */
export const APP_VERSION = stamp?.content || version
