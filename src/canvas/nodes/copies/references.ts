import type { NodeRecord } from '../../../contract/canvas-state';
import { isRecord } from '../../../contract/plain';

/** The fields in which a node's record names another node. */
export const REFERENCES = ['source', 'sourceId', 'refId', 'genId'];

/**
 * Lets a record point at the copies of the nodes that it names. A node that was not copied with it stays the one that
 * is meant.
 */
export function withNewIds(record: NodeRecord, newIds: ReadonlyMap<string, string>): NodeRecord {
  const renewed: NodeRecord = { ...record };
  for (const field of REFERENCES) if (field in record) renewed[field] = renew(record[field], newIds);
  if (Array.isArray(record.markCameras)) {
    renewed.markCameras = record.markCameras.map((camera) =>
      isRecord(camera) && 'sourceId' in camera ? { ...camera, sourceId: renew(camera.sourceId, newIds) } : camera,
    );
  }
  return renewed;
}

function renew(id: unknown, newIds: ReadonlyMap<string, string>): unknown {
  return (typeof id === 'string' && newIds.get(id)) || id;
}
