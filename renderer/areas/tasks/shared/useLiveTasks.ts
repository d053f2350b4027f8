import { getFacilityId } from '#core/session/sessionStore';
import { type LoadedState, type LoadRequest, useLoaded } from '#ui/data/useLoaded';
import { useClinicalTasksSocket } from './useClinicalTasksSocket';

/** Loads something of the facility's tasks, and anew as soon as anybody changes one. */
export function useLiveTasks<T>(request: LoadRequest<T>): LoadedState<T> {
  const loaded = useLoaded({ changes: ['clinical-tasks'], ...request });
  useClinicalTasksSocket(getFacilityId(), loaded.reload, request.when ?? true);
  return loaded;
}
