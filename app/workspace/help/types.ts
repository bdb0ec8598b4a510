import type { HelpTopicId } from '../../../common/help/guides'
import type { PageIconName } from '../../ui/page/icons/glyphs'

export interface HelpTopic {
  id: HelpTopicId
  title: string
  text: string
  /** It is shown only where the workspace has this page. */
  needsPage?: string
}

export interface HelpSection {
  id: string
  icon: PageIconName
  title: string
  intro: string
  topics: HelpTopic[]
}
