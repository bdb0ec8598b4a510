/*
 * Draws the home page: the tiles this viewer may use, with invitations and the offer to add a
 * first product above them. Pressing a tile opens the page of the same id, except the scan tile,
 * which opens the camera over the home page by way of `isScanning`. The tile 'shopfront' also
 * carries the number of pending orders, asked for again each minute.
 */
import { lazy, Suspense, useState } from 'react'
import { Invitations } from '../auth/screens/Invitations'
import { managePath } from '../backoffice/shopfront/shopfrontManageRequest'
import type { OrderSummary } from '../backoffice/shopfront/studio/Overview'
import { useServer } from '../foundation/reading/useServer'
import { Launcher } from '../ui/page/Launcher'
import { FirstProduct } from './FirstProduct'
import { HOME } from './pages'
import { SCAN_ID, tilesFor } from './tiles'
import type { Viewer } from './workspace'

/**
 * Fetched when the camera is first drawn, not with the home page. `lazy` wants a default export,
 * so the named one is wrapped.
 */
const IdScanCamera = lazy(async () => ({
  default: (await import('../backoffice/attendance/EmployeeIdScanCamera')).EmployeeIdScanCamera,
}))

const NewRegistrationsFeed = lazy(async () => ({
  default: (await import('../admin/console/NewRegistrationsFeed')).NewRegistrationsFeed,
}))

interface HomePageProps {
  viewer: Viewer
  businessId: number | null
  openPage: (page: string) => void
}

/** One tile for each main function. */
export function HomePage({ viewer, businessId, openPage }: HomePageProps) {
  const [isScanning, setScanning] = useState(false)
  const shop = useServer<OrderSummary>(businessId ? managePath('summary', businessId) : null, {
    everyMs: 60_000,
  })
  // Stands at 0 until an answer is there, and for a person without a business, who has no path to
  // ask.
  const count = shop.data?.orders.pending ?? 0
  return (
    <>
      <h1 className="sr-only">{HOME.title}</h1>
      <Suspense>{viewer.isPlatformOwner && <NewRegistrationsFeed />}</Suspense>
      <Invitations />
      {businessId && viewer.hasPermission('products', 'add') && (
        <FirstProduct onAdd={() => openPage('addProduct')} />
      )}
      <Launcher
        tiles={tilesFor(viewer).map(tile =>
          tile.id === 'shopfront' ? { ...tile, badge: { count, says: 'to confirm' } } : tile,
        )}
        mainId="pos"
        onOpen={({ id }) => (id === SCAN_ID.id ? setScanning(true) : openPage(id))}
      />
      <Suspense>{isScanning && <IdScanCamera onClose={() => setScanning(false)} />}</Suspense>
    </>
  )
}
