import { fireEvent, screen } from "@testing-library/react"

/** Gives the names of the menu's items. */
export const openMenu = async (name: string | RegExp): Promise<ReadonlyArray<string>> => {
  fireEvent.keyDown(await screen.findByRole("button", { name }), { key: "Enter" })
  return (await screen.findAllByRole("menuitem")).map((item) => item.textContent)
}

export const chooseFromMenu = async (name: string | RegExp, item: string): Promise<void> => {
  await openMenu(name)
  fireEvent.click(screen.getByRole("menuitem", { name: item }))
}

export const press = async (name: string | RegExp): Promise<void> =>
  void fireEvent.click(await screen.findByRole("button", { name }))
