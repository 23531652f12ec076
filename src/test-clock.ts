/**
 * Starts the clock of the tests on 8 May 2026. Time passes normally from there. Many texts depend on how far away a
 * date is.
 */
const RealDate = Date;
const shift = RealDate.parse('2026-05-08T10:00:00Z') - RealDate.now();

globalThis.Date = new Proxy(RealDate, {
  construct: (target, args, self) =>
    Reflect.construct(target, args.length ? args : [RealDate.now() + shift], self) as Date,
  get: (target, key) => (key === 'now' ? () => RealDate.now() + shift : Reflect.get(target, key)),
});
export {};
