/*
 * Draws one foldable section of the help page: a heading button, the intro, an interactive guide
 * for two of the sections, and a row for each topic. Whether it is open or hidden is decided by
 * the parent, which hears of a press through `onToggle`. The play sign in the heading appears as
 * soon as one topic has a video, so it can be seen while the section is folded.
 */
import { useId } from 'react'
import { Icon } from '../../ui/controls/Icon'
import { play } from '../../ui/controls/icons'
import { PageIcon } from '../../ui/page/icons/PageIcon'
import type { GuideVideos } from './guideVideos'
import { HelpTopicRow } from './HelpTopicRow'
import { InteractiveGuide } from './InteractiveGuide'
import type { HelpSection } from './types'

interface SectionItemProps {
  section: HelpSection
  isOpen: boolean
  isHidden: boolean
  onToggle: () => void
  videos: GuideVideos
  mayUpload: boolean
}

/** Folded or not searched for, it is only hidden: an upload goes on, and tells how it ended. */
export function SectionItem({ section, isOpen, isHidden, onToggle, ...ofTopics }: SectionItemProps) {
  const { id, icon, title, intro, topics } = section
  // Ties the button to the body that it unfolds, with an id that stays unique among the many
  // sections on the page.
  const bodyId = useId()
  return (
    <section hidden={isHidden} className="border-line border-t">
      <h3>
        <button
          type="button"
          aria-expanded={isOpen}
          aria-controls={bodyId}
          className="flex min-h-12 w-full items-center gap-3 text-left font-medium"
          onClick={onToggle}
        >
          <PageIcon name={icon} size={22} className="shrink-0" />
          <span className="min-w-0 flex-1">{title}</span>
          {topics.some(topic => ofTopics.videos.videoOf(topic.id)) && (
            <span role="img" title="Has guide video" aria-label="Has guide video" className="text-muted">
              <Icon of={play} size={16} />
            </span>
          )}
          <span aria-hidden="true" className="text-muted">
            {isOpen ? '▾' : '▸'}
          </span>
        </button>
      </h3>
      <div id={bodyId} hidden={!isOpen} className="grid grid-cols-1 gap-3.5 pb-4 sm:pl-8.5">
        <p className="text-sm">{intro}</p>
        {(id === 'address' || id === 'gift-vouchers') && <InteractiveGuide of={id} />}
        <ul className="grid grid-cols-1 gap-3.5">
          {topics.map(topic => (
            <HelpTopicRow key={topic.id} topic={topic} {...ofTopics} />
          ))}
        </ul>
      </div>
    </section>
  )
}
