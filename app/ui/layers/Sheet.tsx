import { Dialog, type DialogProps } from './Dialog'

/** A dialog at the right edge that leaves the page in sight: filters, details. On phones it comes from below. */
export function Sheet(props: Omit<DialogProps, 'place' | 'size' | 'alert'>) {
  return <Dialog {...props} place="side" />
}
