/** Notes of automatic commits and pushes on the active chat's last reply, once its turn has ended. */
export interface SourceControlNoteActions {
  appendAutoCommitEvent(
    projectDir: string,
    message: string,
    success: boolean,
    error?: string,
    files?: string[],
  ): Promise<void>;
  appendAutoPushEvent(projectDir: string, success: boolean, error?: string): Promise<void>;
}
