import { randomInt } from 'node:crypto'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { isFounder } from '../database/askers'
import { askersOf, limitPerMinute, lineOf, networkOf } from './addressLimit'

/** As many as the largest comparison of a device's rows has. Nothing else that devices send comes near. */
const PARTS_OF_A_SENDER = 4_000_000
/** Ten bills of a hundred lines have fewer, and a till sends no more at once. Larger texts are counted by themselves. */
const PARTS_OF_SALES = 40_000
/** Records have more. A text with fewer, such as that of a photo, counts as if it had as many: a person sends 128 MB a minute. */
const BYTES_PER_PART = 32
/** So many may send as much as they can, until a business has sent what it may. */
const PEOPLE_OF_A_BUSINESS = 4
/**
 * Of one person, in large texts and again in small ones: far more than selling makes. Most of it stays on the disk for good,
 * which is everybody's, beside the files.
 */
const BYTES_A_DAY = 1_200_000_000
/** So many may send as much as they can, of all for whom one founder answers: one alone keeps nobody's sales away. */
const PEOPLE_OF_A_FOUNDER = 2
/** A line of a bill is a row with its place in several indexes, however little it says. */
const BYTES_OF_A_ROW = 700
/** Of 256 networks that may be one line. */
const NETWORKS_OF_A_LINE = 4
/** For all in one network who have shown no session: a whole shop's sign-ins, log entries and orders. */
const PARTS_OF_A_NETWORK = 300_000
/** It has five, and many homes may share one address: so small texts are counted by themselves. */
const PARTS_OF_A_SIGN_IN = 20
/** Of larger texts a line gets no more than one of its networks. It may have many. */
const FEW_PARTS = 500

/** No push has as much, and photos come one after the other. */
const LONG_BYTES = 1_000_000

export const TOO_MUCH_AT_ONCE = 'Too many requests at once. Please wait a minute.'

/**
 * All tills wait while one text is parsed, and millions of empty lists take many seconds. Gives a function that counts
 * the parts of a text before that, and says whether its sender may go on for this minute; without a text, whether he
 * may send one.
 */
export function limitJson(app: FastifyInstance): (sender: Sender, text?: Buffer) => boolean {
  const maySender = limitPerMinute(app, PARTS_OF_A_SENDER)
  const mayStore = limitPerMinute(app, BYTES_A_DAY * PEOPLE_OF_A_FOUNDER, { minutes: 24 * 60 })
  const mayNetwork = limitPerMinute(app, PARTS_OF_A_NETWORK)
  return (sender, text = NOTHING) => {
    const network = networkOf(sender.ip)
    const [person = '', business = '', founder = ''] = askersOf(sender)
    const bulkOf = [person, business, network].map(who => `bulk of ${who}`)
    // Counting takes up to a third of a second, and many may have come at one moment.
    if (text.length > LONG_BYTES && !bulkOf.every(who => maySender(who, 0))) return false
    const { parts: signs, objects } = countParts(text)
    const parts = Math.max(signs, text.length / BYTES_PER_PART)
    if (!sender.session) {
      if (parts < PARTS_OF_A_SIGN_IN) return mayNetwork(`sign-ins of ${network}`, parts)
      return (
        mayNetwork(network, parts) && (parts < FEW_PARTS || mayNetwork(`line ${lineOf(sender.ip)}`, parts))
      )
    }
    const isBulk = parts > PARTS_OF_SALES
    // By themselves: comparisons of whole devices must not use up what sales need.
    const kind = isBulk ? 'bulk' : 'sales'
    // A request without a text may make a row, too.
    const rows = text.length > 0 ? objects : 1
    // What is only compared or passed on is gone after a minute: bills of a whole day, at each scan, for displays.
    const isPassing = sender.routeOptions?.config.storesNothing
    const bytes = isPassing ? text.length / 20 : text.length + rows * BYTES_OF_A_ROW
    if (
      !mayStore(`${kind} of ${person}`, bytes * PEOPLE_OF_A_FOUNDER) ||
      !(mayStore(`${kind} of ${founder}`, bytes) || isFounder(person, founder))
    )
      return false
    if (isBulk)
      return [
        ...bulkOf.map(who => maySender(who, parts)),
        maySender(`bulk of line ${lineOf(sender.ip)}`, parts / NETWORKS_OF_A_LINE),
      ].every(Boolean)
    // What one person sends, or another shop in the same network, keeps nobody's sales away.
    return (
      maySender(`sales of ${person}`, parts * PEOPLE_OF_A_BUSINESS) &&
      ([business, founder].map(who => maySender(`sales of ${who}`, parts)).every(Boolean) ||
        isFounder(person, founder))
    )
  }
}

/** A form is checked value by value, and notes each that is wrong: with millions, no till would be heard for a minute. */
export const isTooLong = (text: Buffer, mostParts = PARTS_OF_SALES) => hasMoreParts(text, mostParts)

const NOTHING = Buffer.alloc(0)

type Sender = Pick<FastifyRequest, 'session' | 'ip'> & Partial<Pick<FastifyRequest, 'routeOptions'>>

/** " , 0 9 : [ \ u { } */
const [QUOTE, COMMA, ZERO, NINE, COLON, BRACKET, BACKSLASH, LETTER_U, BRACE, BRACE_END] = [
  34, 44, 48, 57, 58, 91, 92, 117, 123, 125,
] as const
/** Fewer are read in a moment, whatever they are. */
const MANY_PARTS = 10_000
/** Of all records together. Each further one costs as much as twenty signs: it is new to whoever reads it. */
const USUAL_SHAPES = 5000
const PARTS_OF_A_SHAPE = 20
/** With more, a text is refused anyway. */
const MOST_SHAPES = 250_000
/** Nobody finds names that look alike here. */
const MIXED_BY = randomInt(2 ** 24, 2 ** 31) | 1

function mixed(one: number, other: number): number {
  const product = Math.imul(one ^ other, MIXED_BY)
  return product ^ (product >>> 15)
}

/** Most texts are too short for it. */
export const hasMoreParts = (text: Buffer, most: number) =>
  text.length > Math.min(most, MANY_PARTS) && countParts(text).parts > most

function countParts(text: Buffer): { parts: number; objects: number } {
  let others = 0
  let objects = 0
  // What has more is refused anyway.
  for (let at = 0; at < text.length && others + objects <= PARTS_OF_A_SENDER; at++) {
    const sign = text[at]
    if (sign === COMMA || sign === BRACKET) others++
    else if (sign === BRACE) objects++
    else if (sign === BACKSLASH) {
      // Texts that hold lists are read as well, and may hide their signs.
      if (text[at + 1] === LETTER_U && text[at + 2] === ZERO && text[at + 3] === ZERO) others++
      at++
    }
  }
  const parts = others + objects
  const isRead = parts > MANY_PARTS && parts <= PARTS_OF_A_SENDER
  const odd = isRead ? Math.max(0, countShapes(text) - USUAL_SHAPES) : 0
  return { parts: parts + PARTS_OF_A_SHAPE * odd, objects }
}

/**
 * In how many different orders its objects have their names, with each beginning of one, and how many names are numbers: a copy
 * of `{ "1022": 1 }` has room for a thousand values.
 */
function countShapes(text: Buffer): number {
  const shapes = new Set<number>()
  let numbers = 0
  let isNumber = false
  const outer: number[] = []
  let shape = 0
  let word = 0
  for (let at = 0; at < text.length && shapes.size < MOST_SHAPES; at++) {
    const sign = text[at]
    if (sign === QUOTE) {
      word = 0
      let [hasLetters, hasHidden] = [false, false]
      for (at++; at < text.length && text[at] !== QUOTE; at++) {
        // What follows it ends no text.
        if (text[at] === BACKSLASH) {
          hasHidden = true
          at++
        }
        const letter = text[at] ?? 0
        hasLetters ||= letter < ZERO || letter > NINE
        word = mixed(word, letter)
      }
      isNumber = hasHidden || !hasLetters
    } else if (sign === COLON) {
      shape = mixed(shape, word)
      shapes.add(shape)
      if (isNumber) numbers++
    } else if (sign === BRACE) {
      outer.push(shape)
      shape = 0
    } else if (sign === BRACE_END) shape = outer.pop() ?? 0
  }
  return shapes.size + numbers
}
