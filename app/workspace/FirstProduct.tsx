import { useServerSummary } from '../data/products/useServerSummary'
import { useLive } from '../storage/live/useLive'
import { getByIndexRange } from '../storage/reads/queries'
import { Button } from '../ui/controls/Button'
import { Icon } from '../ui/controls/Icon'
import { plus } from '../ui/controls/icons'

/** The next step of a new shop. A new device of an old one has no products either, until the server has sent them. */
export function FirstProduct({ onAdd }: { onAdd: () => void }) {
  // Not counted: a first download brings thousands meanwhile.
  const { data: found } = useLive(['products'], () =>
    getByIndexRange('products', 'business_branch_pk', null, 1),
  )
  const isEmpty = found?.length === 0
  const total = useServerSummary(isEmpty)?.total
  if (!isEmpty || total !== 0) return null
  return (
    <Button size="lg" className="mx-auto mb-space flex" onClick={onAdd}>
      <Icon of={plus} />
      Add your first product
    </Button>
  )
}
