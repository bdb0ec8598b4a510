/*
 * Ties the photo list to the `bill_images` of a bill form: each change replaces the whole list in
 * the form, and the remaining props go through untouched.
 */
import { PAPER_PHOTO } from '../../../foundation/pictures/shrinkPicture'
import type { Form } from '../../../ui/form/useForm'
import { PhotoList } from '../../../ui/pictures/PhotoList'
import type { BillValues } from './billValues'

interface BillPhotosProps {
  form: Form<BillValues>
  label: string
  addName: string
  onBusy: (isBusy: boolean) => void
}

export function BillPhotos({ form, ...list }: BillPhotosProps) {
  return (
    <PhotoList
      {...list}
      kind="product"
      shrink={PAPER_PHOTO}
      value={form.values.bill_images}
      onChange={bill_images => form.set({ bill_images })}
    />
  )
}
