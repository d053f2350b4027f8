// What the frames of all dashboards show of a subsystem; without it they do without.
import '#clinical/nursing/shared/pendingTaskCount';
