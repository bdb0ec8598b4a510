import { z } from 'zod'

/**
 * For lists that may come with millions of entries: `z.array` notes each that is wrong, and all shops would wait for it.
 *
 *     const ids = z.custom<number[]>(isListOf(Number.isInteger))
 */
export const isListOf = (isOne: (value: unknown) => boolean) => (list: unknown) =>
  Array.isArray(list) && list.every(isOne)

export const isMapOf = (isOne: (value: unknown) => boolean) => (map: unknown) =>
  typeof map === 'object' && map !== null && Object.values(map).every(isOne)

/** The same for forms that change what they read. The first wrong entry ends it. */
export const listOf = <Entry extends z.ZodType>(entry: Entry) =>
  z.array(z.unknown()).transform(list => list.map(one => entry.parse(one)))

export const mapOf = <Entry extends z.ZodType>(entry: Entry) =>
  z
    .record(z.string(), z.unknown())
    .transform(map => Object.fromEntries(Object.entries(map).map(([name, one]) => [name, entry.parse(one)])))

export const texts = z.custom<string[]>(isListOf(one => typeof one === 'string'))
