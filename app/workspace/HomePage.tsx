import { lazy, Suspense, useState } from 'react'
import { Invitations } from '../auth/screens/Invitations'
import { Launcher } from '../ui/page/Launcher'
import { HOME } from './pages'
import { SCAN_ID, tilesFor } from './tiles'
import type { Viewer } from './workspace'

const IdScanCamera = lazy(async () => ({
  default: (await import('../backoffice/attendance/EmployeeIdScanCamera')).EmployeeIdScanCamera,
}))

const NewRegistrationsFeed = lazy(async () => ({
  default: (await import('../admin/console/NewRegistrationsFeed')).NewRegistrationsFeed,
}))

/** One tile for each main function. */
export function HomePage({ viewer, openPage }: { viewer: Viewer; openPage: (page: string) => void }) {
  const [isScanning, setScanning] = useState(false)
  return (
    <>
      <h1 className="sr-only">{HOME.title}</h1>
      <Suspense>{viewer.isPlatformOwner && <NewRegistrationsFeed />}</Suspense>
      <Invitations />
      <Launcher
        tiles={tilesFor(viewer)}
        mainId="pos"
        onOpen={({ id }) => (id === SCAN_ID.id ? setScanning(true) : openPage(id))}
      />
      <Suspense>{isScanning && <IdScanCamera onClose={() => setScanning(false)} />}</Suspense>
    </>
  )
}
