import { isObject, type JsonObject } from '../../api/records/record';
import type { OrderModel } from '../../api/records/reservation';

/** Compares the values of a field. The service may leave out fields that are 0 or empty. */
const isEqual = (one: unknown, other: unknown) => JSON.stringify(one || '') === JSON.stringify(other || '');

/** Whether `service` has all changes that were made between `before` and `own`. */
export const hasAllChanges = (before: OrderModel, own: OrderModel, service: OrderModel) =>
  mergeChanges(before, own, service, true).missing.length === 0;

interface Merged {
  order: OrderModel;
  /** The fields that both devices have changed to different values. */
  conflicts: string[];
  /** The fields of `order` that the service doesn't have yet. */
  missing: string[];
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
  const missing: string[] = [];
  const merge = (before: JsonObject, own: JsonObject, service: JsonObject) => {
    const merged = { ...service };
    for (const [key, value] of Object.entries(own)) {
      const [old, current] = [before[key], service[key]];
      if (isObject(value)) {
        merged[key] = merge(isObject(old) ? old : {}, value, isObject(current) ? current : {});
        continue;
      }
      if (isEqual(value, old) || isEqual(value, current)) continue;
      const isConflict = !isEqual(old, current);
      if (isConflict) conflicts.push(key);
      if (isConflict && !isOwnPreferred) continue;
      missing.push(key);
      merged[key] = value;
    }
    return merged;
  };
  return { order: merge(before, own, service), conflicts, missing };
}
