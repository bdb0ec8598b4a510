/** For whoever comes with another kind of list. */
export const FOR_LOAD_LISTS =
  'Load lists are the Excel files that suppliers send with their goods. An ordinary list of products goes in through the console: the platform owner opens the branch under “Businesses & branches”.'
