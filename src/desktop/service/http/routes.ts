/** The routes of a project service, in the order in which they are tried. */
import { addLogEntry, readLog, readLogImage, saveLogImage } from '../agent/agent-log-routes.ts';
import { searchRoutes } from '../search/search-routes.ts';
import {
  readAsset,
  readAssetContent,
  readDeletionRequests,
  readLibrary,
  writeLibrary,
} from './asset-routes.ts';
import {
  deleteFile,
  describeService,
  importMedium,
  listFiles,
  listTree,
  makeFolder,
  moveFile,
  openEvents,
  probeFile,
  readFile,
  writeFile,
} from './file-routes.ts';
import type { Route, RouteRequest } from './front.ts';
import { localRoutes } from './local-routes.ts';
import { exportCopy } from './package-routes.ts';
import {
  applyProject,
  readConflicts,
  readHistory,
  readProject,
  readRevision,
  resolveConflict,
  saveProject,
} from './project-routes.ts';
import { readTextRaster, writeTextRaster } from './text-rasters.ts';

/** The relay of agent commands answers its own routes. */
const relay = ({ service, request, response, segments }: RouteRequest) =>
  service.agents.handle(request, response, segments);

/**
 * The position of an entry matters, also for the two spread lists: what `localRoutes` or
 * `searchRoutes` holds is tried before the entries below it, so a pattern added there can take a
 * request from a later one. A method of `*` leaves the choice to the handler, as `relay` passes
 * the whole request on. `GET project` hands out the revision as its ETag, which `PUT project` and
 * `POST apply` take back through If-Match. Both end in the same change of the document, but
 * `apply` refuses a request without that revision or with another project's id, while a save may
 * come without it.
 */
export const routes: readonly Route[] = [
  ['GET', 'history', readHistory],
  ['GET', 'revision', readRevision],
  ['PUT', 'agent-log/images', saveLogImage],
  ['GET', 'agent-log/images/:name', readLogImage],
  ['GET', 'agent-log', readLog],
  ['POST', 'agent-log', addLogEntry],
  ...localRoutes,
  ['POST', 'archive', exportCopy],
  ['POST', 'package', exportCopy],
  ['GET', 'info', describeService],
  ['*', 'agent', relay],
  ['*', 'agent/:id', relay],
  ['*', 'agent-output/:id/:operation', relay],
  ['POST', 'media/import', importMedium],
  ...searchRoutes,
  ['GET', 'text-raster', readTextRaster],
  ['PUT', 'text-raster', writeTextRaster],
  ['GET', 'asset-deletions', readDeletionRequests],
  ['GET', 'assets', readLibrary],
  ['GET', 'assets/:id', readAsset],
  ['GET', 'assets/:id/content', readAssetContent],
  ['POST', 'assets/:change', writeLibrary],
  ['GET', 'events', openEvents],
  ['GET', 'files', listFiles],
  ['GET', 'tree', listTree],
  ['POST', 'folder', makeFolder],
  ['POST', 'move', moveFile],
  ['GET', 'conflicts', readConflicts],
  ['POST', 'conflicts', resolveConflict],
  ['GET', 'project', readProject],
  ['GET', 'probe/*', probeFile],
  ['PUT', 'project', saveProject],
  ['POST', 'apply', applyProject],
  ['GET', 'files/*', readFile],
  ['PUT', 'files/*', writeFile],
  ['DELETE', 'files/*', deleteFile],
];
