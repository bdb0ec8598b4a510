/*
 * Keeps the filter, search text and page size for the order list and turns them into one polled
 * server read.
 */
import { useState } from 'react'
import type { OrderStatus, OwnerOrderEntry } from '../../../../common/shop/orders'
import { useServer } from '../../../foundation/reading/useServer'
import { useDebounced } from '../../../ui/form/useDebounced'
import { managePath } from '../shopfrontManageRequest'

/** Empty: all. */
export type OrderFilter = OrderStatus | ''

export type Orders = ReturnType<typeof useOrders>

const AT_FIRST = 50

/** What filter and search find. Each `showMore` asks for twice as many; those that are there stay meanwhile. */
export function useOrders(businessId: number, isShown: boolean) {
  const [filter, setFilter] = useState<OrderFilter>('')
  const [typed, setTyped] = useState('')
  const search = useDebounced(typed.trim(), 300)
  // Pending with the search "a b" gives `&status=pending&search=a%20b`; a part that is not set
  // adds nothing.
  const question = `${filter && `&status=${filter}`}${search && `&search=${encodeURIComponent(search)}`}`
  const [longer, setLonger] = useState<{ question: string; limit: number; former: OwnerOrderEntry[] }>()
  // A raised limit counts only for the question it was raised under. After a change of filter or
  // search it no longer matches, so the read starts at 50 again without an effect to reset it.
  const { limit, former } = longer?.question === question ? longer : { limit: AT_FIRST, former: [] }
  const { data, forms, reload } = useServer<OwnerOrderEntry[]>(
    isShown ? managePath(`orders?limit=${limit}${question}`, businessId) : null,
    { everyMs: 60_000 },
  )
  return {
    filter,
    setFilter,
    typed,
    setTyped,
    question,
    items: data ?? former,
    forms,
    reload,
    hasMore: data ? data.length === limit : former.length > 0,
    // Without data there is nothing to double, so the press reads the same address again.
    showMore: () => (data ? setLonger({ question, limit: limit * 2, former: data }) : reload()),
  }
}
