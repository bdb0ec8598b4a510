/*
 * Draws the row of small pills that tells how the device stands: connection, receipt printer, sync
 * of records and, where there is no precise pointer, the battery. Each pill follows its own source
 * through hooks, so they change independently of each other. The sync pills and the battery pill
 * draw nothing until their first facts have arrived. A key for adding stock closes the row.
 */
import { type ReactNode, useEffect, useState } from 'react'
import { useStore } from 'zustand'
import { formatApiDateTime } from '../../../common/time/dateDisplay'
import { toEpochMs } from '../../../common/time/time'
import { aboutServer } from '../../foundation/aboutServer'
import { getClockTickMs } from '../../foundation/performance'
import { findReceiptPrinter } from '../../printing/printers/chosenReceiptPrinter'
import { detectedPrinters } from '../../printing/printers/detection'
import { useChoice } from '../../printing/printers/printerChoice'
import type { ReceiptPrinter } from '../../printing/printers/receiptPrinter'
import { refusalOf } from '../../printing/printers/refusalOf'
import { useRecordsComing } from '../../storage/live/useRecordsComing'
import { useIsOnline } from '../../sync/status/link'
import { readSyncFacts } from '../../sync/status/useSyncStatus'
import { Icon } from '../../ui/controls/Icon'
import { cloud, device, flash, print, refresh, wifi, wifiOff } from '../../ui/controls/icons'
import { State, type Tone } from '../../ui/controls/State'
import { useMediaQuery } from '../../ui/page/useMediaQuery'
import { PRECISE_POINTER } from '../keypad/functionKeys'
import type { Till } from '../screen/tillStore'
import { AddStockKey } from '../stock/AddStockKey'
import { formatTimeAgo } from './panelTexts'
import { useNow, usePanelData } from './usePanelData'

/** How the device is doing. */
export function DashboardStatusRow({ till }: { till: Till }) {
  const isOnline = useIsOnline()
  // Where the main pointer is a mouse or the like, the battery pill is left out and its effect
  // never runs.
  const isDesktop = useMediaQuery(PRECISE_POINTER)
  return (
    <div className="panel-status">
      <Pill
        icon={isOnline ? wifi : wifiOff}
        tone={isOnline ? 'good' : 'bad'}
        hint={isOnline ? 'Internet connected' : 'No internet'}
      >
        {isOnline ? 'Online' : 'Offline'}
      </Pill>
      <PrinterPill />
      <SyncPills till={till} />
      {!isDesktop && <BatteryPill />}
      <div className="till-acts ml-auto p-0!">
        <AddStockKey
          till={till}
          hints={['Add stock — scan barcode after clicking', 'Scan a product barcode (camera or scanner)']}
        />
      </div>
    </div>
  )
}

function Pill(props: { icon: string; tone?: Tone; hint: string; children: ReactNode }) {
  return (
    <State tone={props.tone}>
      <span className="flex items-center gap-1.5" title={props.hint}>
        <Icon of={props.icon} size={14} />
        {props.children}
      </span>
    </State>
  )
}

function PrinterPill() {
  const choice = useChoice('receipt')
  const { printers, usbDevices } = useStore(detectedPrinters)
  // While no printers are known yet, the choice is looked up in an empty list.
  const printer = choice ? findReceiptPrinter(choice, printers ?? []) : null
  // What the server says of its printers may come later than they do.
  aboutServer.use()
  // A USB printer is there only while its id is among the detected devices, compared in upper
  // case. A network printer counts as there unless the saved printer with its id is refused, so it
  // also counts while the list is still unknown. Other transports always count.
  const isThere = (one: ReceiptPrinter) =>
    one.transport === 'usb'
      ? usbDevices.some(({ usbId }) => usbId === one.usbId.toUpperCase())
      : one.transport !== 'network' || !printers?.some(saved => saved.id === one.id && refusalOf(saved))
  // Without a printer this is null, which gives the same warning tone as a printer that is not
  // there; only the words differ.
  const isConnected = printer && isThere(printer)
  return (
    <Pill
      icon={print}
      tone={isConnected ? 'good' : 'warn'}
      hint={printer ? `Printer: ${printer.name || 'Printer'}` : 'No printer selected'}
    >
      {!printer ? 'No printer' : isConnected ? 'Connected' : 'Not connected'}
    </Pill>
  )
}

function SyncPills({ till }: { till: Till }) {
  // One clock value serves both the reading of the facts and the age in the last pill, so the two
  // agree.
  const now = useNow(getClockTickMs())
  const { id, business_id, branch_id } = till.scope
  const user = { id: Number(id), business_id: Number(business_id), branch_id: Number(branch_id) }
  const { data } = usePanelData(till, 'sync', ['outbox'], () => readSyncFacts(user), now)
  const areGoodsComing = useRecordsComing(true)
  const areBillsComing = useRecordsComing(true, 'bills')
  if (!data) return null
  const { pending, failed } = data
  // Products go before bills: while both are coming, the pill says "Loading products". It says so
  // only when nothing is pending or failed, since those pills take its place.
  const coming = areGoodsComing ? 'products' : areBillsComing && 'bills'
  // The text with the time is made in any case, but the last pill uses it only for a time above 0.
  const lastMs = toEpochMs(data.lastDataAt)
  const lastSync = `Last sync ${formatApiDateTime(new Date(lastMs), { hour12: true })}`
  return (
    <>
      {pending > 0 && (
        <Pill icon={cloud} tone="warn" hint={`${pending} change(s) waiting to sync`}>
          {pending} pending
        </Pill>
      )}
      {failed > 0 && (
        <Pill icon={cloud} tone="bad" hint="The sync status on the home page says why">
          {failed} failed
        </Pill>
      )}
      {pending + failed === 0 && (
        <Pill
          icon={cloud}
          hint={coming ? `The ${coming} are on their way to this device` : 'All changes synced'}
        >
          {coming ? `Loading ${coming}` : 'All synced'}
        </Pill>
      )}
      <Pill icon={refresh} hint={lastMs > 0 ? lastSync : 'Never synced on this device'}>
        {formatTimeAgo(lastMs, now)}
      </Pill>
    </>
  )
}

/**
 * The part of the browser's battery object that is used here; level runs from 0 to 1.
 */
interface Battery extends EventTarget {
  level: number
  charging: boolean
}

function BatteryPill() {
  // Stays null, and the pill hidden, where the browser has no battery interface or refuses to
  // answer.
  const [battery, setBattery] = useState<Pick<Battery, 'level' | 'charging'> | null>(null)
  useEffect(() => {
    // One signal takes off both listeners on unmount. If the battery arrives only after that, the
    // signal is already aborted and no listener is added.
    const end = new AbortController()
    // Only some browsers tell.
    const browser: Navigator & { getBattery?: () => Promise<Battery> } = navigator
    browser.getBattery?.().then(
      found => {
        // The browser changes the battery object in place, so its values are copied into a new
        // object; React would skip a redraw for the same reference.
        const show = () => setBattery({ level: found.level, charging: found.charging })
        for (const name of ['levelchange', 'chargingchange'])
          found.addEventListener(name, show, { signal: end.signal })
        // The events tell only of changes, so the first values have to be read at once.
        show()
      },
      () => {},
    )
    return () => end.abort()
  }, [])
  if (!battery) return null
  // A level of 0.2 still counts as low and shows 20% in the bad tone, unless the device is
  // charging.
  const { level, charging } = battery
  // Rounding hides what binary fractions leave behind: 0.57 * 100 is slightly below 57 and still
  // shows 57%.
  const percent = `${Math.round(level * 100)}%`
  return (
    <Pill
      icon={charging ? flash : device}
      tone={level <= 0.2 && !charging ? 'bad' : undefined}
      hint={charging ? `${percent} • charging` : percent}
    >
      {percent}
    </Pill>
  )
}
