import { PICTURE_FOLDERS, type PictureKind, uploadPath } from '../../../common/pictures/pictureKinds'

/**
 * What an <img> can show of a stored reference; empty for none. Records that were imported may name a picture by its
 * file name alone, or under the host and folder of an earlier server.
 */
export function pictureAddress(kind: PictureKind, reference: unknown): string {
  const text = typeof reference === 'string' ? reference.trim() : ''
  if (!text || /^(blob|data):/i.test(text)) return text
  if (!/^(https?:)?\/\//i.test(text)) return ownPath(kind, text)

  const hasScheme = !text.startsWith('//')
  if (kind === 'label') return hasScheme ? text : location.protocol + text
  const path = pathOf(hasScheme ? text : `https:${text}`)
  const mayLieElsewhere = hasScheme && (kind === 'product' || kind === 'expense')
  if (path === null) return ownPath(kind, text)
  return mayLieElsewhere && !path.includes(`/upload/${PICTURE_FOLDERS[kind]}/`) ? text : ownPath(kind, path)
}

function pathOf(address: string): string | null {
  try {
    return new URL(address).pathname
  } catch {
    return null
  }
}

function ownPath(kind: PictureKind, text: string): string {
  const [, name] = text.match(`^(?:.*?/pos|/test|/app)?/upload/${PICTURE_FOLDERS[kind]}/(.*)`) ?? []
  if (name !== undefined) return uploadPath(kind, name)
  return text.startsWith('/') ? text : uploadPath(kind, text.replace(/^\.\//, ''))
}
