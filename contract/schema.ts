/**
 * Schema helpers that TypeBox lacks, in the form that Fastify validates and serialises fastest. Responses are
 * serialised with these schemas, so a field that they don't name never leaves the server.
 */
import {
  Type,
  type Static,
  type TArrayOptions,
  type TEnum,
  type TProperties,
  type TSchema,
  type TUnsafe,
} from 'typebox';

export function OneOf<const T extends string[]>(...values: T) {
  return Type.Enum<T>(values, { type: 'string' });
}

export function OneNumberOf<const T extends number[]>(...values: T) {
  return Type.Enum<T>(values, { type: 'integer' });
}

/** A list with room for every value of the enum. */
export function SomeOf<T extends TEnum>(values: T, options?: TArrayOptions) {
  return Type.Array(values, { ...options, maxItems: values.enum.length });
}

/** The value or `null`. For a union, add `Type.Null()` as a member instead. */
export function Nullable<T extends TSchema>(schema: T): TUnsafe<Static<T> | null> {
  const values = 'enum' in schema && Array.isArray(schema.enum) ? { enum: [...schema.enum, null] } : {};
  return Type.Unsafe({ ...schema, ...values, nullable: true });
}

/** A string typed by a user. Its length is counted without surrounding whitespace. */
export function Text(minLength: number, maxLength: number) {
  return Type.String({ minLength, maxLength });
}

/** A request body. Unknown keys are dropped before the route handler runs. */
export function Body<T extends TProperties>(properties: T) {
  return Type.Object(properties, { additionalProperties: false });
}

/** Like `Body`, but with every key optional. Absent keys leave the stored values unchanged. */
export function Patch<T extends TProperties>(properties: T) {
  return Type.Partial(Type.Object(properties), { additionalProperties: false });
}

/**
 * Lists of a patch as they were before the edit. If they are sent, only the differences are applied to the stored
 * lists. Otherwise, the new lists replace the stored ones.
 */
export function ShownLists<const K extends string[]>(
  ...names: K
): TUnsafe<Partial<Record<K[number], string[]>>> {
  const list = Type.Array(Type.String(), { maxItems: 200 });
  return Type.Unsafe(Patch(Object.fromEntries(names.map((name) => [name, list]))));
}
