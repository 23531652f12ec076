/**
 * Tests of rules and pages live on a day in May 2026, and time goes on from there: what a page says of a date depends on
 * how far away it is.
 */
const RealDate = Date;
const shift = RealDate.parse('2026-05-08T10:00:00Z') - RealDate.now();

globalThis.Date = new Proxy(RealDate, {
  construct: (target, args, self) =>
    Reflect.construct(target, args.length ? args : [RealDate.now() + shift], self) as Date,
  get: (target, key) => (key === 'now' ? () => RealDate.now() + shift : Reflect.get(target, key)),
});
export {};
