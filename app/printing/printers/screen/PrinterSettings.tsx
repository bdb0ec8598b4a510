/*
 * Puts the printer screen together and owns what its cards share: the detected printers, the local
 * service, the staff printers and the stored choice for each job. It gathers these into two jobs,
 * from which the upper cards work out names and options. The shell decides which cards for adding
 * printers appear.
 */
import { useEffect } from 'react'
import { useStore } from 'zustand'
import { isNativeDeviceApp, isWindowsDeviceApp } from '../../../foundation/shells/nativeDevice'
import { autoDetectPrinters, detectedPrinters } from '../detection'
import { useChoice } from '../printerChoice'
import { AddPrinters } from './AddPrinters'
import { ChoosePrinters } from './ChoosePrinters'
import { NativePrintersCard } from './NativePrintersCard'
import { PrintersInUse } from './PrintersInUse'
import { alignPreferredRemoteUser } from './preferredRemoteUser'
import { SavedPrinters } from './SavedPrinters'
import { StaffPrinters } from './StaffPrinters'
import { useLocalService } from './useLocalService'
import { useStaffPrinters } from './useStaffPrinters'

const WINDOWS_LOOKS_EVERY_MS = 5_000

/** Where receipts and labels print on this device, and the person's printers. */
export function PrinterSettings() {
  // Null in printers means that they have not been read yet.
  const { printers, usbDevices, windowsPrinters, hasFailed } = useStore(detectedPrinters)
  // Held here so that the setup section and the printer choice share one check and one status.
  const service = useLocalService()
  const staff = useStaffPrinters()
  const receipt = useChoice('receipt')
  const barcode = useChoice('barcode')

  // Runs once per mount. Outside the Windows app it ends after the first detection and sets no
  // timer.
  useEffect(() => {
    alignPreferredRemoteUser()
    void autoDetectPrinters()
    if (!isWindowsDeviceApp()) return
    // Windows does not tell when a printer is switched on.
    const timer = setInterval(() => {
      // A hidden window skips its turn; the timer goes on, so looking resumes within five seconds
      // of being shown again.
      if (document.visibilityState === 'visible') void autoDetectPrinters()
    }, WINDOWS_LOOKS_EVERY_MS)
    // Without this the detection would go on after the screen is left.
    return () => clearInterval(timer)
  }, [])

  // Unread lists become empty ones here. SavedPrinters gets the raw value instead, because it
  // tells unread from empty.
  const known = {
    printers: printers ?? [],
    service: service.status,
    windowsPrinters,
    staff: staff.users ?? [],
  }
  // Receipt comes first and barcode last. The order is that of the fields, and the help text under
  // the barcode field counts on being the last.
  const jobs = [
    { ...known, role: 'receipt' as const, choice: receipt },
    { ...known, role: 'barcode' as const, choice: barcode },
  ]
  return (
    <div className="grid items-start gap-4 wide:grid-cols-2">
      <div className="grid min-w-0 gap-4">
        <PrintersInUse jobs={jobs} />
        <ChoosePrinters jobs={jobs} isLoading={!printers} onServiceChosen={service.check} />
      </div>
      <div className="grid min-w-0 gap-4">
        {!isNativeDeviceApp() && (
          <AddPrinters service={service} usbDevices={usbDevices} printers={known.printers} />
        )}
        <StaffPrinters {...staff} />
        <SavedPrinters printers={printers} hasFailed={hasFailed} />
        {isNativeDeviceApp() && !isWindowsDeviceApp() && <NativePrintersCard />}
      </div>
    </div>
  )
}
