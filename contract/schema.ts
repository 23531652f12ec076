/**
 * The few shapes that TypeBox doesn't have in the form in which Fastify's own validator and serializer are
 * fastest. Answers go out through these schemas: a field that isn't named here never leaves the server.
 */
import { Type, type Static, type TProperties, type TSchema, type TUnsafe } from 'typebox';

/** One of the given texts. */
export function OneOf<const T extends string[]>(...values: T) {
  return Type.Enum<T>(values, { type: 'string' });
}

/** One of the given whole numbers. */
export function OneNumberOf<const T extends number[]>(...values: T) {
  return Type.Enum<T>(values, { type: 'integer' });
}

/** The value or `null`. Not for unions, which take `Type.Null()` as one more member. */
export function Nullable<T extends TSchema>(schema: T): TUnsafe<Static<T> | null> {
  const values = 'enum' in schema && Array.isArray(schema.enum) ? { enum: [...schema.enum, null] } : {};
  return Type.Unsafe({ ...schema, ...values, nullable: true });
}

/** A text that a person typed, counted without its outer blanks. */
export function Text(minLength: number, maxLength: number) {
  return Type.String({ minLength, maxLength });
}

/** A record that comes in: keys it doesn't name are dropped before a route sees them. */
export function Body<T extends TProperties>(properties: T) {
  return Type.Object(properties, { additionalProperties: false });
}

/** The same, with every key optional: an absent key leaves the stored value as it is. */
export function Patch<T extends TProperties>(properties: T) {
  return Type.Partial(Type.Object(properties), { additionalProperties: false });
}

/**
 * The lists of a patch as the page showed them before they were changed: only what was changed is then taken over into
 * those that are stored by now. A page that doesn't name them sends lists that count as they are.
 */
export function ShownLists<const K extends string[]>(
  ...names: K
): TUnsafe<Partial<Record<K[number], string[]>>> {
  const list = Type.Array(Type.String(), { maxItems: 200 });
  return Type.Unsafe(Patch(Object.fromEntries(names.map((name) => [name, list]))));
}
