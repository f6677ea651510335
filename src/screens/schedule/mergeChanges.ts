import { isObject, type JsonObject } from '../../api/records/record';
import type { OrderModel } from '../../api/records/reservation';

/** Compares the values of a field. An absent field equals an empty one. */
const isEqual = (one: unknown, other: unknown) => JSON.stringify(one ?? '') === JSON.stringify(other ?? '');

interface Merged {
  order: OrderModel;
  /** The fields that both devices have changed to different values. */
  conflicts: string[];
}

/**
 * A three-way merge: applies the changes from `before` to `own` to the version of the service, which another device may
 * have changed as well. A field that both have changed keeps the value of the service, unless `isOwnPreferred`.
 *
 * Example: this device has changed the theme and another one the duration. The result has both changes.
 */
export function mergeChanges(
  before: OrderModel,
  own: OrderModel,
  service: OrderModel,
  isOwnPreferred = false,
): Merged {
  const conflicts: string[] = [];
  const merge = (before: JsonObject, own: JsonObject, service: JsonObject) => {
    const merged = { ...service };
    for (const [key, value] of Object.entries(own)) {
      const [old, current] = [before[key], service[key]];
      if (isObject(value))
        merged[key] = merge(isObject(old) ? old : {}, value, isObject(current) ? current : {});
      else if (isEqual(value, old) || isEqual(value, current)) continue;
      else {
        const isConflict = !isEqual(old, current);
        if (isConflict) conflicts.push(key);
        if (!isConflict || isOwnPreferred) merged[key] = value;
      }
    }
    return merged;
  };
  return { order: merge(before, own, service), conflicts };
}
