import type { ReactNode } from 'react'
import { useStore } from 'zustand'
import { remainingUnits } from '../../../../common/imports/receipts'
import { leavePage } from '../../../ui/layers/unsavedWork'
import { ImportItemFrame } from '../card/ImportItemFrame'
import type { CardFacts } from '../card/LoadListCard'
import { useKeptPlace } from '../card/useKeptPlace'
import { ImportForm, ImportStockDialog } from './ImportForms'
import { productCodesOf } from './rowsOf'
import type { Workspace } from './workspace'

interface RowImportProps {
  workspace: Workspace
  /** "Business · Branch", for the button that saves a product. */
  destinationLabel: string
  /** The one row that the workspace was opened for, until its form is there. */
  card?: CardFacts
  onSaved: () => void
  onCancel: () => void
  /** What a product form takes the place of, and a stock dialog lies over. */
  children?: ReactNode
}

/** The form that takes a row, beside the card of that row. */
export function RowImport({
  workspace,
  destinationLabel,
  card,
  onSaved,
  onCancel,
  children,
}: RowImportProps) {
  const { open, draft, busy, error } = useStore(workspace.store)
  const answers = { onSaved, onCancel }
  const drafted: CardFacts | null = draft &&
    open && {
      ...draft,
      file: open.source,
      remaining: remainingUnits(draft.row, draft.entry),
      linkedCode: productCodesOf(draft.row, draft.entry),
    }
  const stockDialog = draft?.product && (
    <ImportStockDialog {...{ workspace, draft }} product={draft.product} {...answers} />
  )
  const isBeside = Boolean(children) && (!draft || Boolean(stockDialog))
  useKeptPlace(isBeside)
  return (
    <>
      {children && <div hidden={!isBeside}>{children}</div>}
      {isBeside ? (
        stockDialog
      ) : (
        <ImportItemFrame
          source={drafted ?? card}
          error={draft ? '' : error}
          busy={busy && Boolean(draft)}
          cancelLabel={children ? 'Back to load list' : undefined}
          onCancel={children ? () => leavePage(onCancel) : onCancel}
        >
          {stockDialog || (draft && <ImportForm {...{ workspace, draft, destinationLabel }} {...answers} />)}
        </ImportItemFrame>
      )}
    </>
  )
}
