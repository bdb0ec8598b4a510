/*
 * Draws a button for each channel in `actionState`, which `useChannels` fills. Look and hint tell
 * whether the product is already on the channel, but a press does the same in both cases:
 * `openMetaPost` checks the right to edit and opens the dialog of that channel.
 */
import { type Channel, isOnChannel } from '../../../../common/social/answers'
import { CHANNEL_ICONS } from '../../../channels/social/channelIcons'
import type { Product } from '../../../data/products/product'
import { classes } from '../../../ui/classes'
import { Icon } from '../../../ui/controls/Icon'
import { useActionState } from '../actions/actionState'
import { useProductActions } from '../actions/ProductActionsLayer'

/**
 * As a `Record` over `Channel`, it does not compile until a new channel has its words here.
 */
const WORDS: Record<Channel, Record<'name' | 'on' | 'off', string>> = {
  whatsapp: {
    name: 'WhatsApp catalog',
    on: 'In the WhatsApp catalog. Tap to review and update.',
    off: 'Review details, then add to the WhatsApp catalog.',
  },
  facebook: {
    name: 'Post to Facebook',
    on: 'Posted on Facebook. Tap to post again.',
    off: 'Review and post on Facebook',
  },
  instagram: {
    name: 'Post to Instagram',
    on: 'Posted on Instagram. Tap to post again.',
    off: 'Review and post on Instagram',
  },
}

/** One for each social channel that the business has linked. */
export function ChannelButtons({ product }: { product: Product }) {
  const actions = useProductActions()
  const channels = useActionState(state => state.channels)
  // Nothing at all is drawn, because even an empty span would keep the row in `Remarks` from
  // hiding itself as empty.
  if (channels.length === 0) return null
  return (
    <span className="-my-1 flex flex-1 justify-end gap-1">
      {channels.map(channel => {
        const isOn = isOnChannel(product, channel)
        return (
          <button
            key={channel}
            type="button"
            aria-label={WORDS[channel].name}
            title={WORDS[channel][isOn ? 'on' : 'off']}
            className={classes('ui-btn ui-btn--icon', isOn ? 'ui-btn--success' : 'ui-btn--ghost')}
            onClick={() => actions.openMetaPost(product, channel)}
          >
            <Icon of={CHANNEL_ICONS[channel]} />
          </button>
        )
      })}
    </span>
  )
}
