/*
 * Lists the printers with their cards and opens the form to add or edit one, or hands over to the
 * printer screen inside an installed app. The list comes from the detectedPrinters store, which
 * autoDetectPrinters fills; cards and form call it again after a change, and that is how the list
 * follows without being passed back.
 */
import { lazy, Suspense, useEffect, useState } from 'react'
import { useStore } from 'zustand'
import { isNativeDeviceApp } from '../../../foundation/shells/nativeDevice'
import { Button } from '../../../ui/controls/Button'
import { Card } from '../../../ui/controls/Card'
import { Icon } from '../../../ui/controls/Icon'
import { plus } from '../../../ui/controls/icons'
import { Message } from '../../../ui/form/Message'
import { autoDetectPrinters, detectedPrinters } from '../detection'
import type { Printer } from '../printer'
import { PrinterCard } from './PrinterCard'
import { PrinterForm } from './PrinterForm'
import { PrinterStatusCard } from './PrinterStatusCard'

/**
 * lazy expects a module with a default export, so the named one is wrapped. The screen is loaded
 * only when it is first rendered.
 */
const PrinterSettings = lazy(async () => ({
  default: (await import('../screen/PrinterSettings')).PrinterSettings,
}))

/** The installed apps keep their printers themselves, and those are managed on the printer screen. */
export function PrintersTabPanel() {
  // Detection sits in OwnPrinters and not here, so this tab starts none inside an installed app.
  if (!isNativeDeviceApp()) return <OwnPrinters />
  return (
    <Suspense fallback={<p className="text-muted">Loading printers…</p>}>
      <PrinterSettings />
    </Suspense>
  )
}

function OwnPrinters() {
  const { printers, hasFailed } = useStore(detectedPrinters)
  // Null means closed, 'new' an empty form, and a printer the one being edited. The form is
  // mounted only while this is set, so each opening starts from fresh values.
  const [edited, setEdited] = useState<Printer | 'new' | null>(null)
  // The void keeps the promise from being returned, as React would take a returned value for a
  // cleanup function.
  useEffect(() => void autoDetectPrinters(), [])

  return (
    <div className="grid gap-4">
      <PrinterStatusCard printers={printers ?? []} />
      <Card
        title="Printer Management"
        headerExtra={
          <Button size="sm" className="-my-2" onClick={() => setEdited('new')}>
            <Icon of={plus} size={16} />
            Add Printer
          </Button>
        }
      >
        <Message isFault>{hasFailed && 'Failed to load printers'}</Message>
        {!printers && !hasFailed && <p className="text-muted">Loading printers...</p>}
        {printers?.length === 0 && (
          <div className="py-6 text-center">
            <p className="font-semibold">No printers configured</p>
            <p className="text-sm text-muted">Click "Add Printer" to get started</p>
          </div>
        )}
        <ul className="grid grid-cols-[repeat(auto-fill,minmax(min(100%,19rem),1fr))] gap-3">
          {printers?.map(printer => (
            <PrinterCard key={printer.id} printer={printer} onEdit={() => setEdited(printer)} />
          ))}
        </ul>
      </Card>
      {edited && <PrinterForm printer={edited === 'new' ? null : edited} onClose={() => setEdited(null)} />}
    </div>
  )
}
