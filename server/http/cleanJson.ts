import { withoutHarm } from '../../common/text/cleanJson'

/** A NUL, or half of a character. JSON can only hold them in this form. */
const UNSTORABLE = /\\u(0000|d[89a-f])/i

/** What a device has sent as JSON, fit for this server and its database. Throws when it is no JSON. */
export const readCleanJson = (text: string): unknown =>
  withoutHarm(JSON.parse(text), UNSTORABLE.test(text) ? storable : undefined)

/**
 * Takes out what no code here and no database can work with: a broken scanner can type such characters, and one bad value
 * must not hold up the good sales beside it. Objects are changed in place.
 */
export const clean = (value: unknown): unknown => withoutHarm(value, storable)

const storable = (text: string) => text.replaceAll('\0', '').toWellFormed()
