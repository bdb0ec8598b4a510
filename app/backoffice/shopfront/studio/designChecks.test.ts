/*
 * Checks which media files and design files are turned away, and with which reason. The media
 * cases call checkMediaFiles directly, and the import cases send JSON through readDesignFile as a
 * Blob.
 */
import { expect, test } from 'vitest'
import { createSection } from '../../../../common/shop/design/design'
import { checkMediaFiles, readDesignFile } from './designChecks'

/**
 * Only the name and size that the check reads; file('a.mp4', 41) stands for 41 MB without any
 * content.
 */
const file = (name: string, megabytes = 1) => ({ name, size: megabytes * 1024 * 1024 })

test.each([
  ['images', Array(4).fill(file('a.png')), 'room for 3 more'],
  ['video', [file('a.mov')], 'MP4 or WebM'],
  ['image', [file('a.svg')], 'JPG, PNG or WebP'],
  ['image', [file('a.JPG', 11)], 'Maximum size'],
  ['video', [file('a.mp4', 41)], 'Maximum size'],
] as const)('files for "%s" are refused before they are sent (%#)', (field, files, reason) => {
  // Nine photos leave room for three, so the first case fails with its four files.
  const gallery = { ...createSection('gallery'), images: Array(9).fill('/a.png') }
  expect(() => checkMediaFiles(files, gallery, field)).toThrow(reason)
})

// The footer alone fills 180,000 bytes, and the JSON around it pushes the file over the limit.
test.each([
  [{ version: 2, sections: [], footer: 'a'.repeat(180_000) }, '180 KB'],
  [{ version: 1, sections: [] }, 'design export'],
  [{ version: 2, sections: Array(41).fill({ type: 'text' }) }, 'design export'],
  [{ version: 2, sections: [{ type: 'script' }] }, 'design export'],
])('a file that is no design is not imported (%#)', async (content, reason) => {
  await expect(readDesignFile(new Blob([JSON.stringify(content)]))).rejects.toThrow(reason)
})
