/** A "v" before a number says nothing. */
export const formatVersionLabel = (version: string | null | undefined): string =>
  version?.trim().replace(/^v(?=\d+\.\d|\d{10,}$)/i, '') || '—'
