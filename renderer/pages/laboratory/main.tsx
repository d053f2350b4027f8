import { LabApp } from '#areas/auth/laboratory/LabApp';
import { mountPage } from '../mountPage';

mountPage(LabApp);
