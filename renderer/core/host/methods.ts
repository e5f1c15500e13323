import type {
  HostActionName,
  HostModuleName,
  HostParameters,
  HostPayload,
  HostResult,
} from "../../../common/host-api.ts"
import { invokeHost } from "./invoke-host.ts"

type Methods<M extends HostModuleName, A extends HostActionName<M>> = {
  readonly [Name in A]: (...payload: HostParameters<M, Name>) => Promise<HostResult<M, Name>>
}

/** Creates a method for each action, which takes the action's payload. */
export function methods<M extends HostModuleName, A extends HostActionName<M>>(module: M, ...actions: A[]) {
  return Object.fromEntries(
    actions.map(action => [
      action,
      (...payload: HostParameters<M, A>) => invokeHost(module, action, ...payload),
    ]),
  ) as unknown as Methods<M, A>
}

/** The actions whose payload needs no other field than `Field`. */
type ActionOfField<M extends HostModuleName, Field extends string> = {
  [A in HostActionName<M>]: HostPayload<M, A> extends { [F in Field]?: unknown }
    ? { [F in Field]: never } extends HostPayload<M, A>
      ? A
      : never
    : never
}[HostActionName<M>]

type FieldMethods<M extends HostModuleName, Field extends string, A extends HostActionName<M>> = {
  readonly [Name in A]: (
    value: HostPayload<M, Name>[Field & keyof HostPayload<M, Name>],
  ) => Promise<HostResult<M, Name>>
}

/** Creates a method for each action, which takes only the value of the payload's field `field`. */
export function fieldMethods<
  M extends HostModuleName,
  Field extends string,
  A extends ActionOfField<M, Field>,
>(module: M, field: Field, ...actions: A[]) {
  return Object.fromEntries(
    actions.map(action => [
      action,
      (value: unknown) => invokeHost(module, action, ...([{ [field]: value }] as HostParameters<M, A>)),
    ]),
  ) as unknown as FieldMethods<M, Field, A>
}

/** Returns the object without its undefined fields. */
export function withoutUndefined<T extends object>(fields: T): T {
  return Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined)) as T
}
