/*
 * Plays strings of camera frames through a fresh tracker, one letter every 500 ms, and compares
 * the codes that it lets through with those expected.
 */
import { expect, test } from 'vitest'
import { createCardTracker } from './cardReads'

const SIGHTS: Record<string, string> = {
  a: `&${'a'.repeat(19)}`,
  b: `&${'b'.repeat(19)}`,
  s: '&short',
  p: '4791234567890',
}

test.each([
  ['one read is not enough', 'ababab', ''],
  ['a card that is held still counts once', 'a'.repeat(20), 'a'],
  ['the next one waits a moment', 'aabbbb', 'a'],
  ['and then counts', 'aabbbbbb', 'ab'],
  ['a card that blurs has not left', 'aa..aa..aa..aa', 'a'],
  ['one that was away counts again', 'aa.....aa', 'aa'],
  ['goods are passed over, a broken card is told', 'ppss', 's'],
])('%s', (_, frames, counted) => {
  const track = createCardTracker()
  // A dot is not in SIGHTS and becomes an empty read. In 'aabbbbbb' the a counts at 500 and brings
  // quiet until 2700, so b is first noted at 3000 and counts at 3500.
  const codes = [...frames].flatMap((frame, at) => track(SIGHTS[frame] ?? '', at * 500) ?? [])
  expect(codes).toEqual([...counted].map(frame => SIGHTS[frame]))
})
