/*
 * Builds the project page's route from a machine id and folder path.
 */
import type { Project } from '@/model/project/project';

export const projectHref = ({ machineId, workDir }: Pick<Project, 'machineId' | 'workDir'>) =>
  ({ pathname: '/(main)/project', params: { machineId, workDir } }) as const;
