/*
 * Lets the user edit a caption, tick targets and post one product to social media. The caption
 * starts from `buildSocialCaption`, and the press goes to `postProductToSocial`, which returns the
 * targets it could not reach. These become the new ticks, so the dialog stays open for another
 * try; with none left it reports success and closes. Posting is possible only once the Meta status
 * has been read as connected.
 */
import { useState } from 'react'
import { Refusal } from '../../../../common/refusal'
import { useMetaStatus } from '../../../channels/social/metaService'
import type { Product } from '../../../data/products/product'
import { getProductImageUrls } from '../../../data/products/productImageUrls'
import { showToast } from '../../../foundation/events'
import { Button } from '../../../ui/controls/Button'
import { ToggleRow } from '../../../ui/controls/ToggleRow'
import { Message } from '../../../ui/form/Message'
import { TextArea } from '../../../ui/form/TextArea'
import { useTask } from '../../../ui/form/useTask'
import { Dialog } from '../../../ui/layers/Dialog'
import { useChangedWork } from '../../../ui/layers/unsavedWork'
import { Picture } from '../../../ui/pictures/Picture'
import { buildSocialCaption, POST_TARGETS, type PostTarget, postProductToSocial } from './socialPost'

const ALL_TARGETS: PostTarget[] = ['facebook', 'instagram', 'catalog']

interface PostDialogProps {
  product: Product
  businessId: number
  storeUrl?: string | null
  onClose: () => void
}

export function PostDialog({ product, businessId, storeUrl, onClose }: PostDialogProps) {
  const status = useMetaStatus(businessId)
  // The caption is built on the first render only, so a later render with other props does not
  // overwrite what the user has typed.
  const [caption, setCaption] = useState(() => buildSocialCaption(product, storeUrl))
  useChangedWork(caption)
  const [targets, setTargets] = useState(ALL_TARGETS)
  const task = useTask()
  const [photo] = getProductImageUrls(product)
  // While the status is loading or could not be read, `data` is missing and this is false, which
  // keeps the button disabled.
  const isConnected = status.data?.connected === true

  const post = () =>
    task.run(async () => {
      // A refusal thrown in here, such as for a missing photo, skips the lines below, so the ticks
      // stay as they were. Otherwise only failures stay ticked: if just Instagram fails out of
      // three, the next press posts to Instagram alone.
      const failed = await postProductToSocial(product, businessId, caption, targets)
      // What is out already must not go out a second time.
      setTargets([...failed.keys()])
      // Facebook and Instagram share one call and so often one reason; the Set shows it once.
      // Throwing keeps the dialog open and puts the text into `task.fault`.
      if (failed.size > 0) throw new Refusal([...new Set(failed.values())].join(' '))
      showToast('Posted successfully!', { type: 'success' })
      onClose()
    })

  const footer = (
    <Button busy={task.isBusy} disabled={!isConnected || targets.length === 0} onClick={post}>
      {task.isBusy ? 'Posting…' : 'Post Now'}
    </Button>
  )
  // Each toggle filters ALL_TARGETS rather than adding to the ticked ones, so the order stays
  // fixed and no target appears twice. The lower message offers the way to the settings only when
  // a status was really read; without one it shows the reading error, if there is one.
  return (
    <Dialog title="Post to Social Media" busy={task.isBusy} footer={footer} onClose={onClose}>
      <Message isFault>{task.fault}</Message>
      <div className="flex items-center gap-3">
        <Picture address={photo} className="size-16 rounded-control" />
        <p className="grid">
          <b className="font-semibold">{product.product_name}</b>
          {!photo && <span className="text-sm text-muted">No image</span>}
        </p>
      </div>
      <TextArea label="Caption" rows={6} value={caption} onChange={setCaption} />
      <fieldset>
        <legend className="text-sm text-muted">Post to:</legend>
        {ALL_TARGETS.map(target => (
          <ToggleRow
            key={target}
            label={POST_TARGETS[target]}
            checked={targets.includes(target)}
            onChange={checked =>
              setTargets(ALL_TARGETS.filter(one => (one === target ? checked : targets.includes(one))))
            }
          />
        ))}
      </fieldset>
      <Message isFault>
        {status.data
          ? !isConnected && 'Meta not connected. Go to Settings → Social to connect first.'
          : status.error}
      </Message>
    </Dialog>
  )
}
