import { Suspense, useEffect, useState } from 'react'
import { onAppEvent } from '../../foundation/events'
import { lazily } from '../../ui/page/lazily'

const WindowsAppSettings = lazily(
  () => import('../../settings/windowsApp/WindowsAppSettings'),
  'WindowsAppSettings',
)

/** Beside every screen, the sign-in too. Like any dialog it wears the look of the page under it. */
export function AppSettingsHost() {
  const [isOpen, setOpen] = useState(false)
  useEffect(() => onAppEvent('tavroDesktop:appSettings', () => setOpen(true)), [])
  return <Suspense>{isOpen && <WindowsAppSettings onClose={() => setOpen(false)} />}</Suspense>
}
