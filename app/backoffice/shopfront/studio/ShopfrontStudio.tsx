/*
 * Holds one design studio for as long as the component stays mounted and hands it, with the
 * settings, product groups and products, to the tabs through StudioContext. The studio is opened
 * by an effect and closed by the function that open returns, so a switch between tabs keeps the
 * design and its undo steps. Product groups come from the server, with the device's own products
 * as the fallback. StudioTab then draws the loading area, a failure with a retry, or the active
 * tab under the studio's messages.
 */
import './studio.css'
import { useEffect, useState } from 'react'
import type { DesignCollections, GroupedProduct } from '../../../../common/shop/design/collectionGroups'
import type { ShopSettings } from '../../../../common/shop/settings'
import { getLocalProducts } from '../../../data/products/tillProducts'
import { listRecords } from '../../../data/records/listRecords'
import { useServer } from '../../../foundation/reading/useServer'
import { useLive } from '../../../storage/live/useLive'
import { Button } from '../../../ui/controls/Button'
import { LoadingArea } from '../../../ui/controls/Spinner'
import { Message } from '../../../ui/form/Message'
import { Notice } from '../../../ui/lists/ListNotice'
import { managePath } from '../shopfrontManageRequest'
import { isStudioTab, type ShopfrontTab } from '../tabs'
import { createStudio, SAVED } from './createStudio'
import { LiveEditor } from './editor/LiveEditor'
import { type OrderSummary, Overview } from './Overview'
import { Templates } from './Templates'
import { StudioContext, useStudio } from './useStudio'

interface ShopfrontStudioProps {
  userId: unknown
  settings: ShopSettings
  summary: OrderSummary | undefined
  activeTab: ShopfrontTab
  onNavigate: (tab: ShopfrontTab) => void
}

/**
 * Categories are keyed by server_id where they have one, otherwise by id, and as strings, so that
 * numbers and text match. A category with id 3 and server_id 90 is stored under "90" and is found
 * by a product whose category_id is 90. A product without a category gets an empty category_id.
 */
async function readGroupedProducts(): Promise<GroupedProduct[]> {
  const categories = await listRecords('categories')
  const names = new Map(categories.map(one => [String(one.server_id ?? one.id), one.category_name]))
  return (await getLocalProducts()).map(({ category_id, brand, tags, shopfront_published }) => ({
    category_id: String(category_id ?? ''),
    category_name: names.get(String(category_id)),
    brand: String(brand ?? ''),
    tags,
    shopfront_published: Boolean(shopfront_published),
  }))
}

/** Draws three of the screen's tabs, and keeps its design while the others are shown. */
export function ShopfrontStudio({ userId, settings, summary, activeTab, onNavigate }: ShopfrontStudioProps) {
  // The initializer runs once per mount, so a later userId or business_id does not build another
  // studio.
  const [studio] = useState(() => createStudio(userId, settings.business_id))
  // Later settings must not load the design again.
  useEffect(() => studio.open(settings), [studio])

  // Asked at each opening of the editor: products may have been shown or hidden meanwhile.
  const isEditing = activeTab === 'editor'
  const groups = useServer<DesignCollections>(
    isEditing ? managePath('design/collections', settings.business_id) : null,
  )
  // While the server request has an error, the device's products are read instead. Otherwise the
  // live query yields an empty list and the tables are not read.
  const needsOwn = groups.error !== undefined
  const { data: products = [] } = useLive(
    ['products', 'categories'],
    async () => (needsOwn ? readGroupedProducts() : []),
    needsOwn,
  )

  return (
    <StudioContext value={{ studio, settings, collections: groups.data, products, onNavigate }}>
      {isStudioTab(activeTab) && <StudioTab tab={activeTab} summary={summary} />}
    </StudioContext>
  )
}

/**
 * The texts start with a space because they are appended to the publish notice. A closed store is
 * named before a missing address, so the owner sees one step at a time.
 */
function whatIsMissing({ shopfront_enabled, shopfront_slug }: ShopSettings): string {
  if (!shopfront_enabled) return ' Customers see it once the store is open.'
  return shopfront_slug ? '' : ' Customers see it once the store has an address.'
}

function StudioTab({ tab, summary }: { tab: ShopfrontTab; summary: OrderSummary | undefined }) {
  const { studio, state, settings } = useStudio()
  if (state.isLoading) return <LoadingArea label="Opening your design studio" />
  // load sets the record only when it succeeds, so a failed first load ends here. A failed reload
  // keeps the earlier record, and its error appears above the tab instead.
  if (!state.record) {
    const again = <Button onClick={() => studio.load(settings)}>Try again</Button>
    return <Notice isAlert title={state.error || 'Could not load the design.'} action={again} />
  }
  return (
    <div className="grid grid-cols-1 gap-space">
      {(state.error || state.notice || state.uploadStatus) && (
        <div className="studio-messages">
          <Message isFault onClose={() => studio.set({ error: '' })}>
            {state.error}
          </Message>
          {state.error.includes('another session') && (
            <Button variant="quiet" onClick={() => studio.exportAndReload(settings)}>
              Export my edits & reload saved design
            </Button>
          )}
          <Message closeName="Dismiss message" onClose={() => studio.set({ notice: '' })}>
            {state.notice}
            {state.notice === SAVED.publish && whatIsMissing(settings)}
          </Message>
          <Message>{state.uploadStatus}</Message>
        </div>
      )}
      {tab === 'dashboard' && <Overview summary={summary} />}
      {tab === 'templates' && <Templates />}
      {tab === 'editor' && <LiveEditor />}
    </div>
  )
}
