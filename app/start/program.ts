export type Program = 'cashier' | 'shop' | 'consent' | 'display' | 'addresses'

type Address = { pathname: string; search: string }

/** One page starts all programs. Which one is decided once, by the address it was opened with. */
export function programFor({ pathname, search }: Address, basePath: string, isDisplay: boolean): Program {
  const query = new URLSearchParams(search)
  if (pathname.startsWith(`${basePath}store/`)) return 'shop'
  if (pathname.startsWith(`${basePath}address-printing`)) return 'addresses'
  if (pathname === '/connect/approve' && query.has('mcp_approval')) return 'consent'
  if (pathname === basePath && (query.has('mcp_approval') || query.has('mcp_product_image'))) return 'consent'
  return isDisplay ? 'display' : 'cashier'
}
