import type { FastifyInstance } from 'fastify'
import { limitPerMinute } from './addressLimit'

/** As many as the largest comparison of a device's rows has. Nothing else that devices send comes near. */
const PARTS_PER_MINUTE = 4_000_000

export const TOO_MUCH_AT_ONCE = 'Too many requests at once. Please wait a minute.'

/**
 * All tills wait while one text is parsed, and millions of empty lists take many seconds. Gives a function that counts
 * the parts of a text before that, and says whether its sender may go on; without a text, whether he may send one.
 */
export function limitJson(app: FastifyInstance): (sender: string, text?: string) => boolean {
  const mayGoOn = limitPerMinute(app, PARTS_PER_MINUTE)
  return (sender, text = '') => mayGoOn(sender, partsOf(text))
}

const COMMA = 44
const BRACKET = 91
const BRACE = 123

function partsOf(text: string): number {
  let parts = 0
  for (let at = 0; at < text.length; at++) {
    const sign = text.charCodeAt(at)
    if (sign === COMMA || sign === BRACKET || sign === BRACE) parts++
  }
  return parts
}
