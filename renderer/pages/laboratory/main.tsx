/*
 * Mounts the laboratory app and hands it the laboratory dashboard as a component.
 */
import { LabApp } from '#areas/auth/laboratory/LabApp';
import { LaboratoryDashboard } from '#dashboards/laboratory/LaboratoryDashboard';
import { mountPage } from '../mountPage';

mountPage(() => <LabApp Dashboard={LaboratoryDashboard} />);
