/*
 * Turns whatever was thrown at the till into text for the person standing there: what could not be
 * done, the likely cause and what to do next. An error is matched against an ordered list of
 * patterns, and one that matches none is quoted in front of general advice. The variants for scans
 * and payments start from that text and swap it for their own wording when it ends in the general
 * advice. A payment first passes on the message of a Refusal, then checks for a full disk.
 */
import { Refusal } from '../../../common/refusal'
import { isDiskFull } from '../../storage/database/requests'

const DAMAGED = 'The storage of this device is blocked or damaged, so it cannot sell.'
const RELOAD = 'Close all other windows of this application and reload this one.'
export const STORAGE_FAULT = `${DAMAGED} ${RELOAD}`
const DISK_FULL =
  'The storage of this device is full, so the bill was not saved. Make room on it and pay again.'

/**
 * The first match wins, so the order counts: "offline database" also contains "offline" and would
 * be blamed on the connection if the network row stood first.
 */
const CAUSES: [test: RegExp, cause: string, advice: string][] = [
  [/indexeddb|offline database/i, DAMAGED, RELOAD],
  [
    /failed to fetch|network|load failed|offline|timed?\s*out/i,
    'The connection to the server is unavailable.',
    'Check your connection, then reopen POS and try again.',
  ],
  [
    /quota|storage.*full|disk.*full/i,
    'This device does not have enough storage to save the register.',
    'Free some device storage, then reopen POS and try again.',
  ],
  [
    /database.*(closed|unavailable)|invalidstateerror|aborterror/i,
    'This device’s local register data could not be read or saved.',
    'Close and reopen the app, then try again. Keep the app’s saved offline data.',
  ],
  [
    /forbidden|permission|not authori[zs]ed|\b403\b/i,
    'Your account could not access the cash register in this branch.',
    'Ask an owner/admin to check your branch access, then try again.',
  ],
]
const ADVICE = 'Try again. If it still fails, ask an owner/admin to check this branch’s cash register.'
const SAYS_NOTHING = /^(unknown error|error|\[object object\])?$/i

/** What happened to the register, and what to do next: "Could not open the cash register. …" */
export function describeRegisterError(error: unknown, action = 'check the cash register'): string {
  const name = error instanceof Error ? error.name : ''
  const message = (error instanceof Error ? error.message : typeof error === 'string' ? error : '').trim()
  // The name is tested with the message, so an AbortError without a message still finds its row.
  // "Boom!!" matches none and becomes "Boom." ahead of the general advice.
  const [, cause, advice] = CAUSES.find(([test]) => test.test(`${name} ${message}`)) ?? [
    null,
    SAYS_NOTHING.test(message) ? '' : `${message.replace(/[.!?]+$/, '')}.`,
    ADVICE,
  ]
  // An empty cause is dropped here, so no double space is left between the sentences.
  return [`Could not ${action}.`, cause, advice].filter(Boolean).join(' ')
}

/** "Please try again" only where that may help. */
function describeUnless(error: unknown, action: string, otherwise: string): string {
  const text = describeRegisterError(error, action)
  return text.endsWith(ADVICE) ? otherwise : text
}

/** For whoever scanned a code. */
export const describeScanError = (error: unknown) =>
  describeUnless(error, 'look up the code', 'Error processing barcode. Please try again.')

/** For whoever takes a payment. */
export function describeSaleError(
  error: unknown,
  otherwise = 'Failed to create bill. Please try again.',
): string {
  if (error instanceof Refusal) return error.message
  return isDiskFull(error) ? DISK_FULL : describeUnless(error, 'save the bill', otherwise)
}
