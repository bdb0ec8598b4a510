import { useState } from 'react'

/** Fills the box around it, so that nothing moves when the picture arrives. */
export function ProductPhoto({ address, name }: { address: string; name: string }) {
  const [failedAddress, setFailedAddress] = useState('')
  if (address && address !== failedAddress) {
    return (
      <img
        src={address}
        alt={name}
        loading="lazy"
        decoding="async"
        onError={() => setFailedAddress(address)}
      />
    )
  }
  return (
    <span
      className="sf-no-photo"
      role="img"
      aria-label={address ? 'Product photo unavailable' : 'No product photo'}
    >
      ◇
    </span>
  )
}
