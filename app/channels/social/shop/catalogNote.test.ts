/*
 * Pins which attachment answers become the already-connected text, which pass through unchanged,
 * and which give no note.
 */
import { expect, test } from 'vitest'
import { ALREADY_CONNECTED, catalogNote } from './catalogNote'

test.each([
  ['(#10) Not allowed', ALREADY_CONNECTED],
  ['Not for SMB accounts', ALREADY_CONNECTED],
  ['(#100) Unknown catalog', '(#100) Unknown catalog'],
  ['missing_waba_or_catalog', ''],
])('the note for "%s"', (attachment, note) => {
  expect(catalogNote(attachment)).toBe(note)
})
