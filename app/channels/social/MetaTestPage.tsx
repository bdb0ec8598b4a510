/*
 * Offers a lab for trying out the Meta link of one business, with a tab for status, one for each
 * channel and one for free API calls. The status is read first, and account details follow only
 * when it reports a connection. Each tab gets the same business and status, and one refresh
 * reloads both readings.
 */
import { useState } from 'react'
import { type MetaAccountInfo, type MetaStatus, NOT_SWITCHED_ON } from '../../../common/social/answers'
import { IconButton } from '../../ui/controls/IconButton'
import { refresh } from '../../ui/controls/icons'
import { Tabs } from '../../ui/controls/Tabs'
import { PageHeaderActions } from '../../ui/page/PageHeaderActions'
import { usePage } from '../../ui/page/usePage'
import { ExplorerTab } from './lab/ExplorerTab'
import { PostTab } from './lab/PostTab'
import { StatusTab } from './lab/StatusTab'
import { WhatsAppTab } from './lab/WhatsAppTab'
import { metaPath, useMeta } from './metaService'
import { Warning } from './parts'

const META_LAB_TABS = [
  { id: 'status', label: 'Status' },
  { id: 'facebook', label: 'Facebook' },
  { id: 'instagram', label: 'Instagram' },
  { id: 'whatsapp', label: 'WhatsApp' },
  { id: 'explorer', label: 'Explorer' },
] as const

/** Where the platform's owner checks the link of a business by hand. */
export function MetaTestPage({ businessId }: { businessId: number }) {
  usePage({ title: 'Meta API Lab', subtitle: 'Facebook · Instagram · WhatsApp · Catalog' })
  // The tab content is keyed by this value. Facebook and Instagram share `PostTab`, so without the
  // key React would keep its state, such as a half-made post, when switching between the two.
  const [tab, setTab] = useState<(typeof META_LAB_TABS)[number]['id']>('status')
  const query = { business_id: businessId }
  // Without a business id nothing is requested, and the page warns `Not authenticated` instead.
  const link = useMeta<MetaStatus>(businessId ? metaPath('status', query) : null)
  const info = useMeta<MetaAccountInfo>(link.data?.connected ? metaPath('test/info', query) : null)
  const isLoading = link.forms.status === 'loading' || info.forms.status === 'loading'
  function load() {
    link.reload()
    info.reload()
  }
  // The empty status lets the tabs render while the reading is under way or after it failed;
  // fields such as `connected` are then simply undefined.
  const lab = { businessId, status: link.data ?? {} }
  // Compared with `false` on purpose: before the status arrives the value is undefined, which must
  // not raise the warning.
  const isOff = link.data?.platform_configured === false
  return (
    <div className="mx-auto grid w-full max-w-4xl grid-cols-1 gap-3">
      <PageHeaderActions>
        <IconButton name="Refresh all" icon={refresh} busy={isLoading} onClick={load} />
      </PageHeaderActions>
      <Warning>
        {businessId ? link.error || info.error || (isOff && NOT_SWITCHED_ON) : 'Not authenticated'}
      </Warning>
      <Tabs label="Meta API Lab" tabs={META_LAB_TABS} value={tab} onChange={setTab}>
        <div key={tab} className="mt-3 grid grid-cols-1 gap-3">
          {tab === 'status' && <StatusTab {...lab} info={info.data} isLoading={isLoading} onRefresh={load} />}
          {(tab === 'facebook' || tab === 'instagram') && <PostTab {...lab} target={tab} />}
          {tab === 'whatsapp' && <WhatsAppTab {...lab} />}
          {tab === 'explorer' && <ExplorerTab {...lab} />}
        </div>
      </Tabs>
    </div>
  )
}
