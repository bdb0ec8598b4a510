/*
 * Shows the stickers that wait and prints the selected ones. The hooks own the list, the templates
 * and the printer, and this component joins them. The print button leads to printChosen, which
 * goes straight on to print with one design or none, and opens the plan dialog first with several.
 * Prints and reprints go through the task's run, and its isBusy locks the controls meanwhile. A
 * successful print clears the selection, a failed one keeps it.
 */
import { useState } from 'react'
import type { SavedTemplate } from '../../../../../common/labels/template'
import { counted } from '../../../../../common/text/counted'
import { getBusinessNameForLabels } from '../../../../data/stickers/businessName'
import type { LabelProduct } from '../../../../data/stickers/pendingStickers'
import { useLive } from '../../../../storage/live/useLive'
import { classes } from '../../../../ui/classes'
import { Button } from '../../../../ui/controls/Button'
import { Icon } from '../../../../ui/controls/Icon'
import { clock, edit } from '../../../../ui/controls/icons'
import { useTask } from '../../../../ui/form/useTask'
import { PageHeaderActions } from '../../../../ui/page/PageHeaderActions'
import { useMediaQuery } from '../../../../ui/page/useMediaQuery'
import { usePage } from '../../../../ui/page/usePage'
import { CalibrationWarningDialog } from '../../commands/CalibrationWarningDialog'
import { PrinterCommandsPanel } from '../../commands/PrinterCommandsPanel'
import { usePageSizeWarning } from '../../commands/pageSizeChange'
import { BatchDialogs } from '../history/BatchDialogs'
import { printSelectedLabels, reprintBatch } from '../printRuns'
import { showLabelToast } from '../showLabelToast'
import { EmbeddedHeader } from './EmbeddedHeader'
import { ListControls } from './ListControls'
import { PendingList } from './PendingList'
import { PrinterMenu } from './PrinterMenu'
import { PrinterStrip } from './PrinterStrip'
import { PrintPlanDialog } from './PrintPlanDialog'
import { TemplateStrip } from './TemplateStrip'
import { useLabelPrinter } from './useLabelPrinter'
import { useLabelTemplates } from './useLabelTemplates'
import { usePendingStickers } from './usePendingStickers'

/** The print button stays in reach however far the list is scrolled. */
const BESIDE_THE_LIST =
  'sticky top-(--dashboard-header-clearance,16px) order-last max-h-[calc(100dvh-var(--dashboard-header-clearance,16px)-16px)] overflow-y-auto'

/** The stickers that wait to be printed: as a page, or `embedded` as a card beside the product form. */
export function BarcodePrintingV3({ embedded = false }: { embedded?: boolean }) {
  const { openPage } = usePage()
  const list = usePendingStickers()
  const templates = useLabelTemplates()
  const printer = useLabelPrinter()
  // Empty until the name has been read. It only feeds the previews and the plan dialog, as the
  // print reads the name for itself.
  const { data: businessName = '' } = useLive(['businesses'], getBusinessNameForLabels)
  const { isBusy, run } = useTask()
  // One value for all three, so at most one of them is open. Opening the commands from the printer
  // menu closes the menu.
  const [layer, setLayer] = useState<'printer' | 'commands' | 'history' | null>(null)
  // Keeps the products and designs as they were when the plan opened. Confirming prints exactly
  // these, even if the list has changed behind the dialog.
  const [plan, setPlan] = useState<{ products: LabelProduct[]; templates: SavedTemplate[] } | null>(null)
  // The embedded card never gets two columns, however wide the window is.
  const isWide = useMediaQuery('(min-width: 900px)') && !embedded
  // Decides where the one print button goes: into the bar at the bottom up to 600px, into the list
  // controls above that.
  const hasPrintBar = useMediaQuery('(max-width: 600px)')
  const { selected } = list
  const { chosen } = templates
  const warning = usePageSizeWarning(chosen)

  // Both ways to print end here, with and without a plan. The dialog closes first, so that it does
  // not cover the notices of the run.
  async function print(products: LabelProduct[], designs: SavedTemplate[]) {
    setPlan(null)
    // The printer may have gone while the plan was open.
    if (printer.refusal) return showLabelToast(printer.refusal, 'error')
    const isRemote = printer.printer?.transport === 'remote'
    // After a failure the selection stays for another try, and the printer is looked up again
    // because it may be the cause. That lookup is not awaited, so it does not keep the button
    // busy.
    if (await printSelectedLabels(products, designs, { isRemote })) list.deselect()
    else void printer.refresh()
  }

  // Reads the chosen designs afresh instead of using those of the last render, which may have been
  // edited since. With two or more nothing prints yet: the dialog has to be confirmed, and its
  // onConfirm starts a run of its own.
  async function printChosen() {
    const designs = await templates.readChosenAgain()
    if (designs.length > 1) setPlan({ products: selected, templates: designs })
    else await print(selected, designs)
  }

  // The outcome is carried out of the task in a local variable and stays false unless reprintBatch
  // answers true. The chosen templates only matter for a batch that was saved without designs.
  async function reprint(batch: string, quantities?: ReadonlyMap<string, number>) {
    let isPrinted = false
    await run(async () => {
      isPrinted = await reprintBatch(batch, chosen, quantities)
    })
    return isPrinted
  }

  // The first reason that applies becomes the button's tooltip and disables it. With nothing
  // selected and the printer offline it asks for products first; once some are selected it names
  // the printer.
  const hindrance =
    (selected.length === 0 && 'Select products to print') ||
    printer.refusal ||
    (chosen.length === 0 && 'Select a saved label template first. Open V2 Designer to create one.')
  // A printer lost in the middle of a run does not swap the button, which goes on saying
  // "Preparing…" until the task ends. The test is isUsable and not isReady, so a paired Bluetooth
  // printer can still be printed to.
  const isWithout = !printer.isUsable && !isBusy
  const printButton = isWithout ? (
    <Button size="lg" title={printer.refusal || undefined} onClick={() => openPage('printerSettings')}>
      Connect printer
    </Button>
  ) : (
    <Button
      size="lg"
      busy={isBusy}
      disabled={Boolean(hindrance)}
      title={hindrance || undefined}
      onClick={() => run(printChosen)}
    >
      {isBusy ? 'Preparing…' : `Print (${selected.length})`}
    </Button>
  )
  // Shared by the page header and the embedded one, of which only one is shown.
  const openDesigner = () => openPage('barcodeSettingsV2')
  const close = () => setLayer(null)

  return (
    <div
      className={classes(
        'grid items-start gap-space',
        isWide ? 'grid-cols-[minmax(0,1fr)_clamp(320px,28%,380px)]' : 'grid-cols-1',
      )}
    >
      {!embedded && <HeaderActions onDesigner={openDesigner} onHistory={() => setLayer('history')} />}
      <section
        aria-label="Print setup"
        className={classes('grid grid-cols-1 gap-3 rounded-card bg-surface p-4', isWide && BESIDE_THE_LIST)}
      >
        {embedded && (
          <EmbeddedHeader
            subtitle={`${selected.length} selected · ${list.stickers} stickers · ${templates.summary}`}
            printer={printer}
            onHistory={() => setLayer('history')}
            onDesigner={openDesigner}
            onPrinter={() => setLayer('printer')}
          />
        )}
        {isWide && <Heading title="Print setup" note="Choose a design and printer" />}
        <PrinterStrip state={printer} onOpen={() => setLayer('printer')} />
        <TemplateStrip
          templates={templates}
          product={list.shown[0] ?? list.rows[0]}
          businessName={businessName}
          isLocked={isBusy}
          onToggle={template => {
            // chosen still holds the list from before this click, so a template that is not in it
            // is being added. Taking one away needs no warning about a page size.
            if (!chosen.includes(template)) warning.noteAdded(template)
            templates.toggle(template)
          }}
        />
        <ListControls list={list} isBusy={isBusy} printButton={!hasPrintBar && printButton} />
      </section>
      <section aria-label="Pending items" className="grid grid-cols-1 gap-3">
        {isWide && <Heading title="Pending items" note={counted(list.shown.length, 'item')} />}
        <PendingList list={list} isBusy={isBusy} />
      </section>
      {hasPrintBar && list.rows.length > 0 && (
        <div className="sticky bottom-[calc(var(--footer,0px)+8px)] flex items-center justify-between gap-3 rounded-card border border-line bg-raised py-2 pr-2 pl-4 font-semibold tabular-nums">
          {counted(list.stickers, 'sticker')}
          {printButton}
        </div>
      )}
      {layer === 'printer' && (
        <PrinterMenu state={printer} onClose={close} onOpenCommands={() => setLayer('commands')} />
      )}
      <PrinterCommandsPanel
        open={layer === 'commands'}
        printer={printer.printer}
        printerLabel={printer.title}
        templates={chosen}
        onReadResult={printer.noteReply}
        onClose={close}
      />
      {warning.change && (
        <CalibrationWarningDialog
          change={warning.change}
          connected={printer.isReady}
          printerName={printer.printer?.name}
          onClose={warning.close}
        />
      )}
      {layer === 'history' && <BatchDialogs onPrintBatch={reprint} onClose={close} />}
      {plan && (
        <PrintPlanDialog
          {...plan}
          businessName={businessName}
          onConfirm={() => run(() => print(plan.products, plan.templates))}
          onClose={() => setPlan(null)}
        />
      )}
    </div>
  )
}

/**
 * Used in the wide layout only, where the two columns need titles of their own.
 */
function Heading({ title, note }: { title: string; note: string }) {
  return (
    <div className="flex items-baseline justify-between gap-3">
      <h2 className="font-semibold">{title}</h2>
      <p className="text-xs text-muted">{note}</p>
    </div>
  )
}

function HeaderActions({ onDesigner, onHistory }: { onDesigner: () => void; onHistory: () => void }) {
  // The word is also the React key, so two actions must not share one.
  const actions = [
    { word: 'Designer', name: 'Open barcode label designer', icon: edit, open: onDesigner },
    { word: 'History', name: 'Barcode batch history', icon: clock, open: onHistory },
  ]
  // On narrow screens the word is hidden from view and the icon stands alone. The aria-label and
  // the tooltip carry the full name at every width.
  return (
    <PageHeaderActions>
      {actions.map(({ word, name, icon, open }) => (
        <Button
          key={word}
          variant="quiet"
          className="max-wide:w-control max-wide:px-0"
          aria-label={name}
          title={name}
          onClick={open}
        >
          <Icon of={icon} />
          <span className="max-wide:sr-only">{word}</span>
        </Button>
      ))}
    </PageHeaderActions>
  )
}
