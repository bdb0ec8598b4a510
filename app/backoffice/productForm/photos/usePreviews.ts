import { useLayoutEffect, useState } from 'react'

/** An address for showing each file, good for as long as the list stands on the screen. */
export function usePreviews(files: readonly Blob[]): string[] {
  const [addresses, setAddresses] = useState<string[]>([])
  // Before anything is painted, so that a press never meets the pictures of the list before.
  useLayoutEffect(() => {
    const made = files.map(file => URL.createObjectURL(file))
    setAddresses(made)
    return () => made.forEach(URL.revokeObjectURL)
  }, [files])
  return addresses
}
