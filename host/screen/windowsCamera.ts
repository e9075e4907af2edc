/*
 * Lists windows and takes pictures with two PowerShell scripts. The first prints JSON, which is
 * parsed here; the second saves a JPEG of one window's area or, without a window id, of the area
 * that spans all monitors.
 */
import { type Camera, runProgram } from "./camera";

/**
 * UTF-8 output keeps titles in other scripts readable. `@(...)` makes the JSON an array even for a
 * single window.
 */
const LIST_WINDOWS = `
[Console]::OutputEncoding = New-Object Text.UTF8Encoding
ConvertTo-Json @(Get-Process | Where-Object MainWindowTitle |
  ForEach-Object { @{ id = "$($_.MainWindowHandle)"; title = $_.MainWindowTitle } })`;

/**
 * `SetProcessDPIAware` must come before any size is read. Otherwise, at a scaling of 150%, a
 * screen 3840 pixels wide would be reported as 2560.
 */
const CAPTURE = `
Add-Type -AssemblyName System.Windows.Forms, System.Drawing
Add-Type -Namespace Vantre -Name User -MemberDefinition '
  [DllImport("user32.dll")] public static extern bool SetProcessDPIAware();
  [DllImport("user32.dll")] public static extern bool GetWindowRect(IntPtr window, [Out] int[] edges);'
[void][Vantre.User]::SetProcessDPIAware()
$area = [Windows.Forms.SystemInformation]::VirtualScreen
if ($env:VANTRE_WINDOW) {
  $edges = New-Object int[] 4
  if (-not [Vantre.User]::GetWindowRect([IntPtr][long]$env:VANTRE_WINDOW, $edges)) { throw "The window is gone." }
  $area = [Drawing.Rectangle]::FromLTRB($edges[0], $edges[1], $edges[2], $edges[3])
}
$picture = New-Object Drawing.Bitmap $area.Width, $area.Height
[Drawing.Graphics]::FromImage($picture).CopyFromScreen($area.Location, [Drawing.Point]::Empty, $area.Size)
$picture.Save($env:VANTRE_PICTURE, [Drawing.Imaging.ImageFormat]::Jpeg)`;

/** Runs a PowerShell script. Values are passed as environment variables, so that none of them can run as code. */
function powerShell(script: string, env?: Record<string, string>): Promise<string> {
  // `-EncodedCommand` takes base64 of UTF-16LE text. "Stop" makes an error end the script, so that
  // it isn't passed over. The scripts begin with a line break, which separates them from this
  // assignment.
  const encoded = Buffer.from(`$ErrorActionPreference = "Stop"${script}`, "utf16le").toString("base64");
  return runProgram("powershell.exe", ["-NoProfile", "-NonInteractive", "-EncodedCommand", encoded], env);
}

export const windowsCamera: Camera = {
  windows: async () => JSON.parse(await powerShell(LIST_WINDOWS)),
  capture: (file, windowId = "") => powerShell(CAPTURE, { VANTRE_PICTURE: file, VANTRE_WINDOW: windowId }),
};
