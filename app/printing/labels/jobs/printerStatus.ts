/*
 * Turns a found label printer into the word, the detail and the flags that the print screen goes
 * by. describeLabelPrinter chooses by transport and leaves USB and shell printers to a helper
 * each. Each answer starts from one of three presets and overrides what differs. Nothing is looked
 * up here: the result rests on the arguments, so the caller has to find the printer again to get a
 * newer status.
 */
import type { LabelPrinter } from '../../printers/chosenLabelPrinter'
import type { Printer } from '../../printers/printer'
import { refusalOf } from '../../printers/refusalOf'
import { statusText, windowsStatusLabel } from '../../printers/screen/printerTexts'

/** The chosen label printer as it was just found. */
export interface FoundLabelPrinter {
  printer: LabelPrinter
  /** Its record, where it has one. */
  saved?: Pick<Printer, 'type' | 'connection' | 'shell' | 'status'>
  /** A USB printer is plugged in and allowed, the person behind a remote one is online. */
  isThere: boolean
}

/** What came of asking a USB printer for its settings. */
export type PrinterReply = { success: boolean; partial?: boolean }

/**
 * The flags and the refusal are set separately, so do not derive one from the other. A paired
 * Bluetooth printer has isReady false, isUsable true and no refusal.
 */
interface LabelPrinterStatus {
  word: string
  detail: string
  /** It can be given commands now. */
  isReady: boolean
  /** A paired Bluetooth printer is not ready, and connects when it is to print. */
  isUsable: boolean
  /** This device reaches it without anybody's help. */
  canAutoPrint: boolean
  /** Why a print is not even tried. */
  refusal?: string
}

/**
 * canAutoPrint is false here on purpose: a remote printer that is online and a connected Windows
 * printer take this preset and print only on request.
 */
const READY = { isReady: true, isUsable: true, canAutoPrint: false }
const AWAY = { isReady: false, isUsable: false, canAutoPrint: false }
const ATTACHED = { ...READY, canAutoPrint: true }

export function describeLabelPrinter(
  found: FoundLabelPrinter | null,
  reply?: PrinterReply,
): LabelPrinterStatus {
  if (!found) {
    const detail = 'Tap to choose a barcode printer in Printer Settings'
    return { ...AWAY, word: 'No printer', detail, refusal: 'Set barcode printer in Printer Settings first.' }
  }
  const { printer, saved, isThere } = found
  switch (printer.transport) {
    case 'usb':
      return describeUsb(isThere, reply)
    case 'localService':
      // isThere is not consulted for a local service or a network printer. "Configured" says that
      // it is set up, not that it has answered.
      return { ...ATTACHED, word: 'Configured', detail: `Localhost · ${printer.address || 'localhost:9753'}` }
    case 'network': {
      // Without a saved record there is nothing to refuse on, so the printer counts as configured.
      // A missing or blank connection is left out, and the detail is then just "Network".
      const refusal = saved && refusalOf(saved)
      if (refusal) return { ...AWAY, word: 'Not set up', detail: refusal, refusal }
      return {
        ...ATTACHED,
        word: 'Configured',
        detail: ['Network', saved?.connection.trim()].filter(Boolean).join(' · '),
      }
    }
    case 'remote':
      if (isThere) return { ...READY, word: 'Online', detail: 'Remote · online · ready to print' }
      return {
        ...AWAY,
        word: 'Offline',
        detail: 'Remote · offline · print locked until back online',
        refusal: 'Remote printer is offline. Print will unlock when it comes back online.',
      }
    default:
      return describeInShell(found)
  }
}

function describeUsb(isThere: boolean, reply: PrinterReply | undefined): LabelPrinterStatus {
  if (!isThere) {
    const detail = 'USB · Not connected · tap Connect / Printer'
    return { ...AWAY, word: 'Not connected', detail, refusal: 'USB printer not connected.' }
  }
  // No reply object means that the printer was not asked, while success false means that it was
  // asked and stayed silent. Both stay ready, since a silent printer may still print.
  if (!reply)
    return { ...ATTACHED, word: 'USB detected', detail: 'USB · Device detected · printer status not checked' }
  if (!reply.success)
    return { ...ATTACHED, word: 'No reply', detail: 'USB · No status reply · printing may still work' }
  const detail = `USB · Printer replied${reply.partial ? ' with partial settings' : ''}`
  return { ...ATTACHED, word: 'Responded', detail }
}

function describeInShell({ printer, saved }: FoundLabelPrinter): LabelPrinterStatus {
  // Without a record all three are undefined. The printer then passes the Windows and Bluetooth
  // cases by and comes out as "Not connected" with the detail "Unknown".
  const { type, shell, status } = saved ?? {}
  if (type === 'windows') {
    const word = windowsStatusLabel(status, shell?.device)
    const detail = `Windows printer · ${shell?.device || printer.name} · ${word}`
    if (status === 'connected') return { ...READY, word, detail }
    return { ...AWAY, word, detail, refusal: `Windows printer: ${word}. Check Printer Settings.` }
  }
  // Either status makes a printer usable below, yet isReady stays false. A USB printer in the
  // shell with status connected reads "Connected" and can print, but is not offered commands.
  const isKnown = status === 'available' || status === 'connected'
  if (shell?.transport !== 'bluetooth') {
    const detail = (shell && saved && statusText(saved)) || type || 'Unknown'
    // No refusal is given here, unlike for Windows and Bluetooth, so callers have to look at
    // isUsable too.
    if (!isKnown) return { ...AWAY, word: 'Not connected', detail }
    return { ...AWAY, isUsable: true, word: status === 'connected' ? 'Connected' : 'Saved', detail }
  }
  if (isKnown) {
    return { ...AWAY, isUsable: true, word: 'Paired', detail: 'Bluetooth · paired · connects when printing' }
  }
  const detail = 'Bluetooth · check pairing or Nearby devices access'
  return { ...AWAY, word: 'Check pairing', detail, refusal: detail }
}
