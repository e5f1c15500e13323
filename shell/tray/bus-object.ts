import { interface as bus } from "@jellybrick/dbus-next"

/** Something that other programs find on the session bus; `configureMembers` lists what they may use. */
export class BusObject extends bus.Interface {
  constructor(name: string) {
    super(name)
    // The package gives each object empty fields of these names, and they would hide the lists.
    for (const list of ["$properties", "$methods", "$signals"]) Reflect.deleteProperty(this, list)
  }
}
