/*
 * Draws the help page: contacts at the top and bottom, and between them a searchable list of
 * topics. The topics are narrowed to the pages that isPage accepts, then matched against the
 * search. Search text, the open topic and the right to upload are kept here and passed down,
 * together with the guide videos, to each SectionItem.
 */
import { useEffect, useState } from 'react'
import { resolvePlatformOwner } from '../../auth/platformOwner'
import { Card } from '../../ui/controls/Card'
import { Icon } from '../../ui/controls/Icon'
import { grid, help } from '../../ui/controls/icons'
import { SearchField } from '../../ui/form/SearchField'
import { StillNeedHelp, SupportPhone } from './Contacts'
import { useGuideVideos } from './guideVideos'
import { SectionItem } from './SectionItem'
import { matches, sectionsFor } from './search'

const FOR_PLATFORM_OWNER =
  'As super admin you can upload a short guide video under each topic (e.g. Add / edit product).'

export function HelpPage({ isPage }: { isPage: (id: string) => boolean }) {
  const [search, setSearch] = useState('')
  // One id for the whole list, so opening a topic closes the one before. The page starts with
  // 'products' open.
  const [openId, setOpenId] = useState<string | null>('products')
  // False until the answer is in, so the upload hints are at first hidden from everybody.
  const [mayUpload, setMayUpload] = useState(false)
  // The void matters: an effect may return nothing but a cleanup function, and this would
  // otherwise return a promise.
  useEffect(() => void resolvePlatformOwner().then(setMayUpload), [])
  const videos = useGuideVideos()
  const sections = sectionsFor(isPage)
  // Holds the same objects as sections, which is why includes can compare them below. Topics that
  // do not match stay in the list and are marked hidden, and openId is untouched, so clearing the
  // search brings the open topic back.
  const found = sections.filter(section => matches(section, search))

  return (
    <div className="mx-auto grid w-full max-w-180 grid-cols-1 gap-3">
      <SupportPhone />
      <Card
        title="Full Tavro guide"
        icon={<Icon of={help} size={20} />}
        headerExtra={
          videos.isLoading && <span className="font-normal text-muted text-sm">Loading guide videos…</span>
        }
      >
        <div className="mb-3 text-muted text-sm">
          <p>
            Open any feature below for details.{' '}
            {mayUpload ? FOR_PLATFORM_OWNER : 'If a topic has a recorded guide, tap Video to watch it.'}
          </p>
          {mayUpload && <p>Recommended: MP4 under 100MB. Upload one topic at a time.</p>}
        </div>
        <SearchField
          label="Search topics"
          placeholder="e.g. add edit product, refund, printer…"
          value={search}
          onChange={setSearch}
        />
      </Card>
      <Card title="All features" icon={<Icon of={grid} size={20} />}>
        {found.length === 0 && (
          <p role="status" className="text-muted text-sm wrap-anywhere">
            No topics match “{search}”. Clear search to see everything.
          </p>
        )}
        <div>
          {sections.map(section => (
            <SectionItem
              key={section.id}
              {...{ section, videos, mayUpload }}
              isHidden={!found.includes(section)}
              isOpen={section.id === openId}
              onToggle={() => setOpenId(section.id === openId ? null : section.id)}
            />
          ))}
        </div>
      </Card>
      <StillNeedHelp />
    </div>
  )
}
