import { useState } from 'react'

export type OpenGroups = ReturnType<typeof useOpenGroups>

/** Which groups are open. It keeps those that were pressed: each is then the other way round than it begins. */
export function useOpenGroups(opened: () => string[]) {
  const [turned, setTurned] = useState(opened)
  return {
    isOpen: (key: string, beginsOpen = false) => turned.includes(key) !== beginsOpen,
    toggle: (key: string) =>
      setTurned(keys => (keys.includes(key) ? keys.filter(one => one !== key) : [...keys, key])),
  }
}
