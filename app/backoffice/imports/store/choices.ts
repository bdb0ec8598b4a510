import { useMemo } from 'react'
import { deviceSetting } from '../../../foundation/deviceSetting'

function useChoice<Value>(key: string, clean: (stored: unknown) => Value) {
  const setting = useMemo(() => deviceSetting(key, clean), [key, clean])
  return [setting.use(), setting.write] as const
}

const asText = (stored: unknown) => String(stored ?? '')
const asFileKeys = (stored: unknown) =>
  Array.isArray(stored) ? stored.filter(key => typeof key === 'string') : null

/** One text for the page and the workspace: whoever looks for an item goes back and forth between them. */
export const useSearchText = (userId: number) => useChoice(`tavro:product-import-search:${userId}`, asText)

/** The keys of the files whose items are listed. Null: all, also those that are added later. */
export const useFileSelection = (userId: number) =>
  useChoice(`tavro:product-import-files:${userId}`, asFileKeys)
