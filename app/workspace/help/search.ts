/*
 * Narrows the catalogue to what this workspace can use, then tests a section against a search.
 */
import { HELP_GUIDE_CATALOGUE } from './catalogue'
import type { HelpSection } from './types'

export const sectionsFor = (isPage: (id: string) => boolean): HelpSection[] =>
  HELP_GUIDE_CATALOGUE.flatMap(section => {
    // A section left without topics is dropped, since `flatMap` adds nothing for an empty list.
    const topics = section.topics.filter(({ needsPage }) => !needsPage || isPage(needsPage))
    return topics.length > 0 ? { ...section, topics } : []
  })

/** Word by word: "add edit product" is to find "Add / edit product". */
export function matches({ title, intro, topics }: HelpSection, search: string): boolean {
  const words = [title, intro, ...topics.flatMap(topic => [topic.title, topic.text, topic.id])]
  const text = words.join(' ').toLowerCase()
  // Blanks at the ends yield empty words, which any text includes, so a blank search finds all.
  return search
    .toLowerCase()
    .split(/\s+/)
    .every(word => text.includes(word))
}
