import { interface as bus } from "@jellybrick/dbus-next"

/** An object that other programs find on the session bus. `configureMembers` lists what they can use of it. */
export class BusObject extends bus.Interface {
  constructor(name: string) {
    super(name)
    // The package gives each object empty fields of these names, which would hide the lists of its class.
    for (const list of ["$properties", "$methods", "$signals"]) Reflect.deleteProperty(this, list)
  }
}
