import { createContext, type ReactNode, useContext, useEffect, useRef, useState } from 'react'
import { onAppEvent } from '../../../foundation/events'
import { usePage } from '../../../ui/page/usePage'
import { useProductRights } from '../useProductRights'
import { closeDialog, closeStockCheck } from './actionState'
import { ProductsViewDialogs } from './ProductsViewDialogs'
import { createProductActions, type ProductActions } from './productActions'
import { useChannels } from './useChannels'

const ActionsContext = createContext<ProductActions | null>(null)

/** The same object for as long as the list stands: no card is drawn again for it. */
export function useProductActions(): ProductActions {
  const actions = useContext(ActionsContext)
  if (!actions) throw new Error('Product actions are used outside the product list.')
  return actions
}

/** Gives the list its actions, and draws the dialogs that they open. */
export function ProductActionsLayer({ children }: { children: ReactNode }) {
  const { openPage } = usePage()
  const rights = useProductRights()
  useChannels()
  const host = useRef({ ...rights, openPage })
  useEffect(() => {
    host.current = { ...rights, openPage }
  })
  const [actions] = useState(() => createProductActions(() => host.current))

  useEffect(() => {
    const stop = onAppEvent('scopeChanged', closeAll)
    return () => {
      stop()
      closeAll()
    }
  }, [])

  return (
    <ActionsContext value={actions}>
      {/* One box, so that the bar of the selection stays under the list when the form stands beside it. */}
      <div className="min-w-0">
        {children}
        <ProductsViewDialogs />
      </div>
    </ActionsContext>
  )
}

function closeAll(): void {
  closeStockCheck()
  closeDialog()
}
