/** Why it did not work and what to do, spoken at once by screen readers. */
export function Fault({ children }: { children: string }) {
  return (
    <p role="alert" className={children ? 'rounded-control bg-bad-soft px-3 py-2 text-bad' : 'hidden'}>
      {children}
    </p>
  )
}
