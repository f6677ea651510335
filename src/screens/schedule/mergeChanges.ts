import { isObject, type JsonObject } from '../../api/records/record';
import type { OrderModel } from '../../api/records/reservation';

/** Compares the values of a field. An absent field equals an empty one. */
const isEqual = (one: unknown, other: unknown) => JSON.stringify(one ?? '') === JSON.stringify(other ?? '');

/** Whether `service` has all changes that were made between `before` and `own`. */
export const hasAllChanges = (before: OrderModel, own: OrderModel, service: OrderModel) =>
  JSON.stringify(mergeChanges(before, own, service, true).order) === JSON.stringify(service);

interface Merged {
  order: OrderModel;
  /** The fields that both devices have changed to different values. */
  conflicts: string[];
}

/**
 * Merges the changes of this device and of another one. `before` is the meeting before all changes, `own` has the
 * changes of this device, and `service` is the version that the service has now. A field that both devices have changed
 * keeps the value of `service`, unless `isOwnPreferred`.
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
