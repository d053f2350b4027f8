import { LabApp } from '#auth/laboratory/LabApp';
import { mountPage } from '../mountPage';

mountPage(LabApp);
