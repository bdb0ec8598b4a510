import { lazy, Suspense, useEffect, useState } from 'react'
import { onAppEvent } from '../../foundation/events'

const WindowsAppSettings = lazy(() =>
  import('../../settings/windowsApp/WindowsAppSettings').then(module => ({
    default: module.WindowsAppSettings,
  })),
)

/** Beside every screen, the sign-in too. Like any dialog it wears the look of the page under it. */
export function AppSettingsHost() {
  const [isOpen, setOpen] = useState(false)
  useEffect(() => onAppEvent('tavroDesktop:appSettings', () => setOpen(true)), [])
  return <Suspense>{isOpen && <WindowsAppSettings onClose={() => setOpen(false)} />}</Suspense>
}
