let isHeld = false

/** While a cashier reads the result of the close, nobody asks for the next register. */
export function holdRegisterPrompt(): void {
  isHeld = true
}

export function releaseRegisterPromptHold(): void {
  isHeld = false
}

export function isRegisterPromptHeld(): boolean {
  return isHeld
}
