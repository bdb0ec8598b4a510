type Known<Input> = { [Name in keyof Input]?: unknown }

/** How each field of a form is stored. The compiler asks for every one, so that none is lost on the way. */
export type FieldRules<Input, Stored extends Known<Input>> = {
  readonly [Name in keyof Input]-?: (typed: NonNullable<Input[Name]> | (Input[Name] & null)) => Stored[Name]
}

/** The fields that were given, as they are stored. What is absent stays out. */
export function tidyFields<Input extends object, Stored extends Known<Input>>(
  input: Input,
  rules: FieldRules<Input, Stored>,
): { [Name in keyof Input]?: Stored[Name] } {
  const stored: { [Name in keyof Input]?: Stored[Name] } = {}
  for (const name in rules) {
    const typed = input[name]
    if (typed !== undefined) stored[name] = rules[name](typed)
  }
  return stored
}
