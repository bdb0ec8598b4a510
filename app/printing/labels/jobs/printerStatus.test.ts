/*
 * Checks describeLabelPrinter row by row, from no printer at all through USB, remote and shell
 * printers. Each row names what was found, the word expected on screen and the states that should
 * hold. No printer reply is passed, so the USB rows cover a printer that has not been asked yet.
 */
import { expect, test } from 'vitest'
import { describeLabelPrinter, type FoundLabelPrinter } from './printerStatus'

const named = { name: 'Labels', key: '1' }
const usb = (isThere: boolean) =>
  ({ printer: { ...named, transport: 'usb', usbId: 'USB-0A5F-00A3' }, isThere }) as const
const remote = (isThere: boolean) =>
  ({ printer: { ...named, transport: 'remote', userId: 7 }, isThere }) as const
/**
 * For shell printers isThere stays true in every row, so the differences between them come from
 * the type, the transport and the saved status.
 */
const inShell = (type: string, transport: string, status: string): FoundLabelPrinter => ({
  printer: { ...named, transport: 'shell', id: `${type}:1` },
  saved: { type, connection: '', shell: { transport }, status },
  isThere: true,
})

test.each<[FoundLabelPrinter | null, string, string]>([
  [null, 'No printer', 'refused'],
  [usb(true), 'USB detected', 'ready usable automatic'],
  [usb(false), 'Not connected', 'refused'],
  [remote(true), 'Online', 'ready usable'],
  [remote(false), 'Offline', 'refused'],
  [inShell('windows', 'system', 'connected'), 'Connected', 'ready usable'],
  [inShell('windows', 'system', 'not_connected'), 'Disconnected', 'refused'],
  [inShell('android', 'bluetooth', 'available'), 'Paired', 'usable'],
  [inShell('android', 'usb', 'connected'), 'Connected', 'usable'],
  [inShell('android', 'usb', 'permission_required'), 'Not connected', ''],
])('%j reads "%s" and is %s', (found, word, states) => {
  const status = describeLabelPrinter(found)
  const { isReady, isUsable, canAutoPrint, refusal } = status
  // States that do not hold drop out, and the rest is joined in this fixed order, so a row has to
  // list them the same way. An empty string means neither usable nor refused, as in the
  // permission_required row.
  const held = [isReady && 'ready', isUsable && 'usable', canAutoPrint && 'automatic', refusal && 'refused']
  expect([status.word, held.filter(Boolean).join(' ')]).toEqual([word, states])
})
