declare global {
  /** From public/first.js, which is there before any module. Without a text it blames the connection. */
  function showLoadFailure(text?: string): void
}

export function reportLoadFailure(error: unknown): void {
  console.error('[Startup] Could not load application:', error)
  const isCopyFailure = error instanceof Error && error.name === 'WindowsStorageMigrationError'
  showLoadFailure(
    isCopyFailure
      ? 'Could not copy your Windows offline data. Your original records are safe. Reload to retry.'
      : undefined,
  )
}
