/*
 * Lets components follow the preferred remote user and changes that preference, announcing each
 * change to the app by an event.
 */
import { useSyncExternalStore } from 'react'
import { emitAppEvent } from '../../../foundation/events'
import {
  getDefaultRemotePrinterUserId,
  remoteUserOf,
  setDefaultRemotePrinterUserId,
} from '../../remote/remoteChoice'
import { followChoices, readChoice } from '../printerChoice'

export const usePreferredRemoteUser = () => useSyncExternalStore(followChoices, getDefaultRemotePrinterUserId)

export function preferRemoteUser(userId: number | string | null): void {
  // Compared as strings, so 7 equals `'7'` and null equals an empty string; an unchanged
  // preference is not written and sends no event.
  if (String(userId ?? '') === (getDefaultRemotePrinterUserId() ?? '')) return
  setDefaultRemotePrinterUserId(userId)
  emitAppEvent('printerSettingsUpdated', undefined)
}

/** Nobody stays preferred whose printers are not chosen. */
export const alignPreferredRemoteUser = () =>
  preferRemoteUser(remoteUserOf(readChoice('receipt')) ?? remoteUserOf(readChoice('barcode')))
