/** The history state of an entry's page that the list has opened: closing that page goes back. */
export const openedFromListState = { openedFromList: true }

export const isOpenedFromListState = (state: object): boolean =>
  "openedFromList" in state && state.openedFromList === true
