import { Button } from '../../../../ui/controls/Button'
import { Dialog } from '../../../../ui/layers/Dialog'

/** Another device or window has deleted the product whose dialog was open. */
export function ProductGone({ onClose }: { onClose: () => void }) {
  const footer = <Button onClick={onClose}>Close</Button>
  return <Dialog alert size="sm" title="Product not found" onClose={onClose} footer={footer} />
}
