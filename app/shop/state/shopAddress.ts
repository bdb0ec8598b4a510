import { isShopSlug } from '../../../common/shop/settings'

/** The slug of `<base>store/<slug>`; empty for any other address. */
export function resolveShopSlug(pathname: string, basePath: string): string {
  const folder = `${basePath}store/`
  const slug = pathname.startsWith(folder) ? pathname.slice(folder.length).replace(/\/$/, '') : ''
  return isShopSlug(slug) ? slug : ''
}
