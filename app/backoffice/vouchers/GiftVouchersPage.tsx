/*
 * Shows the gift voucher workplace to those who may view it, as tabs over shared state. The
 * permission is settled first, and only then is Workplace mounted with its hooks. The content of a
 * tab is mounted only while that tab is chosen, so what must survive a change of tab is held one
 * level above. Tabs reach each other through callbacks: a batch opens the voucher list filtered to
 * it, and the print page opens the layout settings.
 */
import { useEffect, useState } from 'react'
import { usePermissions } from '../../auth/permissions'
import { refreshVoucherSnapshot } from '../../data/vouchers/refreshVouchers'
import { deviceSetting } from '../../foundation/deviceSetting'
import { Button } from '../../ui/controls/Button'
import { Icon } from '../../ui/controls/Icon'
import { help, lock } from '../../ui/controls/icons'
import { LoadingArea } from '../../ui/controls/Spinner'
import { Tabs } from '../../ui/controls/Tabs'
import { isLayerOpen } from '../../ui/layers/layers'
import { Notice } from '../../ui/lists/ListNotice'
import { PageIcon } from '../../ui/page/icons/PageIcon'
import { GiftVouchersGuideModal } from './GiftVouchersGuideModal'
import { BatchesTab } from './manage/BatchesTab'
import { GenerateTab } from './manage/GenerateTab'
import { OfflineNotice, useOnline } from './manage/OfflineNotice'
import { useGeneration } from './manage/useGeneration'
import { ALL_VOUCHERS, VouchersTab } from './manage/VouchersTab'
import { useVoucherDesign } from './print/design/useVoucherDesign'
import { GiftEnvelopePage } from './print/GiftEnvelopePage'
import { usePrintVouchers } from './print/usePrintVouchers'
import { VoucherBatchPrintPage } from './print/VoucherBatchPrintPage'
import { VoucherLayoutTab } from './print/VoucherLayoutTab'

/**
 * The ids stay literal types through "as const", and the state in Workplace takes its type from
 * them. A new entry also needs its own branch in the content that Workplace draws.
 */
const TABS = [
  {
    id: 'generate',
    name: 'Generate',
    icon: 'giftVouchers',
    about: 'Create one voucher, or a whole batch. They stay not sold until a cashier scans them at the POS.',
  },
  {
    id: 'vouchers',
    name: 'Vouchers',
    icon: 'bills',
    about: 'Find a code and see whether it is not sold, sold, used up, expired or cancelled.',
  },
  {
    id: 'batches',
    name: 'Batches',
    icon: 'expenses',
    about: 'Open a batch to view, print or export its vouchers.',
  },
  {
    id: 'print',
    name: 'Print',
    icon: 'printerSettings',
    about: 'Choose vouchers you already created and print them.',
  },
  { id: 'envelope', name: 'Envelope', icon: 'bills', about: 'Print the envelope that goes with a voucher.' },
  {
    id: 'layout',
    name: 'Print layout settings',
    icon: 'appearance',
    about: 'Choose how the printed voucher looks. This does not change vouchers already sold.',
  },
] as const

const guideSeen = deviceSetting('tavro_gift_voucher_guide_seen_v1', Boolean)

export function GiftVouchersPage() {
  const { loading, hasPermission } = usePermissions()
  // Decided before the permission is tested, so that someone who may view vouchers does not see
  // the refusal while permissions load.
  if (loading) return <LoadingArea label="Loading vouchers…" />
  // The copy on this device holds every code, also for those who may only scan them.
  if (hasPermission('gift_vouchers', 'view')) return <Workplace />
  return <Notice icon={lock} title="You do not have permission to view gift vouchers." />
}

/**
 * A component of its own, so that its hooks, with the refresh of the voucher copy among them, run
 * only once viewing is allowed.
 */
function Workplace() {
  const [tab, setTab] = useState<(typeof TABS)[number]['id']>('generate')
  // Worked out once, on mount. If another layer is open at that moment the guide stays shut and is
  // not marked as seen, so it can still open by itself on a later visit.
  const [isGuideOpen, setGuideOpen] = useState(() => !guideSeen.read() && !isLayerOpen())
  // Both outlast a look into another tab.
  const [search, setSearch] = useState(ALL_VOUCHERS)
  const generation = useGeneration()
  const { options } = useVoucherDesign()
  // The same print function goes to the generate, vouchers and batches tabs, with the design
  // options and the right to reprint already built in.
  const print = usePrintVouchers(options, usePermissions().hasPermission('gift_vouchers', 'reprint'))
  const isOnline = useOnline()

  // Marked on opening, not on closing, so leaving the page with the guide still open counts as
  // seen. Opening it with the button marks it too.
  useEffect(() => {
    if (isGuideOpen) guideSeen.write(true)
  }, [isGuideOpen])
  // Runs on mount when there is a connection, and again whenever one returns. Nothing here waits
  // for the result.
  useEffect(() => {
    if (isOnline) void refreshVoucherSnapshot()
  }, [isOnline])

  // Starts from ALL_VOUCHERS so that an earlier search does not narrow the batch. Both states
  // change in one render, so the voucher list is mounted with the batch already in its search.
  function viewBatch(batchId: number) {
    setSearch({ ...ALL_VOUCHERS, batchId })
    setTab('vouchers')
  }

  const tabs = TABS.map(({ id, name, icon }) => ({
    id,
    label: (
      <span className="flex items-center gap-2">
        <PageIcon name={icon} size={18} />
        {name}
      </span>
    ),
  }))
  // The guide gets setTab for its way to printing, as 'print' is one of the tab ids. It gets no
  // onOpenGiftVouchers, so that button is absent on this page.
  return (
    <>
      <Tabs label="Gift vouchers" tabs={tabs} value={tab} onChange={setTab}>
        <div className="grid grid-cols-1 gap-space pt-3">
          <div className="flex items-center justify-between gap-3">
            <p className="text-sm text-muted">{TABS.find(({ id }) => id === tab)?.about}</p>
            <Button variant="quiet" size="sm" className="shrink-0" onClick={() => setGuideOpen(true)}>
              <Icon of={help} size={16} />
              Guide
            </Button>
          </div>
          {!isOnline && tab !== 'vouchers' && <OfflineNotice />}
          {tab === 'generate' && <GenerateTab generation={generation} print={print} />}
          {tab === 'vouchers' && <VouchersTab search={search} onSearch={setSearch} print={print} />}
          {tab === 'batches' && <BatchesTab onView={viewBatch} print={print} />}
          {tab === 'print' && <VoucherBatchPrintPage onOpenLayout={() => setTab('layout')} />}
          {tab === 'envelope' && <GiftEnvelopePage />}
          {tab === 'layout' && <VoucherLayoutTab />}
        </div>
      </Tabs>
      <GiftVouchersGuideModal
        isOpen={isGuideOpen}
        storeName={options.storeName}
        onClose={() => setGuideOpen(false)}
        onSelectTab={setTab}
      />
    </>
  )
}
