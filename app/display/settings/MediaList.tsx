/*
 * Lists the media of one role and lets the user add, reorder and remove them. `LISTS` decides by
 * role which add buttons and texts appear. Uploads, moves and removals go through `change`, which
 * clears the last news, runs the work as a task and then reloads the shared media, so the rows
 * come from the reloaded record and are not altered here. While a task is busy the buttons and
 * clip fields are disabled.
 */
import { useState } from 'react'
import type { DisplayMedia, MediaRole } from '../../../common/display/media'
import { pickFiles } from '../../foundation/pickFiles'
import { Button } from '../../ui/controls/Button'
import { Icon } from '../../ui/controls/Icon'
import { IconButton } from '../../ui/controls/IconButton'
import { camera, close, down, play, up } from '../../ui/controls/icons'
import { Spinner } from '../../ui/controls/Spinner'
import { Message } from '../../ui/form/Message'
import { useTask } from '../../ui/form/useTask'
import { MediaClipEditor } from './MediaClipEditor'
import { deleteDisplayMedia, moveDisplayMedia, uploadDisplayMedia } from './mediaCalls'
import type { DisplayChrome } from './useCustomerDisplayChrome'

type MediaType = DisplayMedia['type']

const ICONS = { image: camera, video: play }
const KINDS = { image: 'Photo', video: 'Video' }

/**
 * A `name` stands in for a file that has none of its own, and a `note` replaces the kind under it.
 * The side list has neither, so its rows fall back to Photo or Video.
 */
const LISTS: Record<MediaRole, { adds: [MediaType, string][]; none: string; name?: string; note?: string }> =
  {
    item: {
      adds: [['video', 'Add item video']],
      none: 'No item video yet. Add one here. It plays once, then disappears.',
      name: 'Item video',
      note: 'Plays once, then hides',
    },
    sale: {
      adds: [['video', 'Add sale video']],
      none: 'No sale video yet. Add one to play it behind the greeting when the sale is complete.',
      name: 'Sale video',
      note: 'Greeting background',
    },
    side: {
      adds: [
        ['image', 'Add photos'],
        ['video', 'Add videos'],
      ],
      none: 'No photos or videos yet. Anyone can add them — they sync to every user. The customer screen downloads them when it connects.',
    },
  }

export function MediaList({ list, mediaItems, refreshMedia }: DisplayChrome & { list: MediaRole }) {
  const { adds, none, name, note } = LISTS[list]
  // Stays undefined until the media are loaded. The text for an empty list needs a length of
  // exactly 0, so it does not flash up while loading.
  const items = mediaItems?.filter(({ role }) => role === list)
  const { isBusy, fault, setFault, run } = useTask()
  const [news, setNews] = useState('')

  // The reload follows failure as well as success, since a failed call may mean that the rows are
  // out of date. `finally` also waits for the reload's promise, so the work settles only after it.
  function change(work: () => Promise<unknown>, fallback?: string) {
    setNews('')
    return run(() => work().finally(refreshMedia), fallback)
  }

  async function add(type: MediaType) {
    // Only the side list takes several files in one pick; the item and sale lists take one at a
    // time.
    const files = await pickFiles({ accept: `${type}/*`, multiple: list === 'side' })
    // Leaving before `change` keeps the earlier message and saves a needless reload.
    if (files.length === 0) return
    await change(async () => {
      // Files that were not saved come back as a list, not as a rejection. With three files and
      // one refused, two are saved and the message names the third with its reason.
      const { added, errors } = await uploadDisplayMedia(files, list)
      if (errors.length > 0) setFault(errors.join(' '))
      else setNews(`${added}${added === 1 ? ' file saved for everyone.' : ' files saved for everyone.'}`)
    }, 'Could not add files.')
  }

  // `isOffered` closes a move that has nowhere to go. The place is counted within this role's
  // filtered rows, so the first row cannot go up and the last cannot go down, whatever other roles
  // hold.
  const tool = (label: string, icon: string, isOffered: boolean, work: () => Promise<void>) => (
    <IconButton name={label} icon={icon} disabled={isBusy || !isOffered} onClick={() => change(work)} />
  )

  return (
    <>
      <div className="flex flex-wrap items-center gap-2">
        {adds.map(([type, label]) => (
          <Button key={type} variant="quiet" disabled={isBusy} onClick={() => add(type)}>
            <Icon of={ICONS[type]} />
            {label}
          </Button>
        ))}
        {isBusy && <Spinner size={20} label="Saving" />}
      </div>
      <Message isFault={fault !== ''}>{fault || news}</Message>
      {items?.length === 0 && <p className="text-muted text-sm">{none}</p>}
      <ul className="divide-y divide-line empty:hidden">
        {items?.map((item, place) => (
          <li key={item.id} className="grid grid-cols-1 gap-2 py-2">
            <div className="flex items-center gap-1">
              <Icon of={ICONS[item.type]} size={22} className="mr-2 shrink-0 text-muted" />
              <div className="min-w-0 flex-1">
                <p className="truncate font-semibold">{item.name || name || KINDS[item.type]}</p>
                <p className="text-muted text-sm">{note ?? KINDS[item.type]}</p>
              </div>
              {tool('Move up', up, place > 0, () => moveDisplayMedia(item.id, 'up'))}
              {tool('Move down', down, place < items.length - 1, () => moveDisplayMedia(item.id, 'down'))}
              {tool('Remove', close, true, () => deleteDisplayMedia(item.id))}
            </div>
            {list !== 'side' && <MediaClipEditor item={item} disabled={isBusy} onFault={setFault} />}
          </li>
        ))}
      </ul>
    </>
  )
}
