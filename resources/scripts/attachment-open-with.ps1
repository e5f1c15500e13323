# Knows which programs can open a file, and opens it with one of them.
#
#   list PATH                     prints a JSON array: nativeId, name, isDefault, applicationPath, iconSourcePath
#   prepare-open PATH HANDLER-ID  finds the program, prints {"ready":true}, reads one line
#                                 {"command":"invoke","path":"..."} and opens that path
#
# A handler id is the SHA-256 of "win32", a NUL character and the program's native id.
param([string]$Mode, [string]$Path, [string]$HandlerId)

$ErrorActionPreference = "Stop"

Add-Type -TypeDefinition @'
using System;
using System.Collections.Generic;
using System.IO;
using System.Runtime.InteropServices;
using System.Text;
using DataObject = System.Runtime.InteropServices.ComTypes.IDataObject;

namespace OpenWith
{
    [ComImport, Guid("f04061ac-1659-4a3f-a954-775aa57fc083"), InterfaceType(ComInterfaceType.InterfaceIsIUnknown)]
    interface IAssocHandler
    {
        void GetName([MarshalAs(UnmanagedType.LPWStr)] out string name);
        void GetUIName([MarshalAs(UnmanagedType.LPWStr)] out string name);
        void GetIconLocation([MarshalAs(UnmanagedType.LPWStr)] out string path, out int index);
        [PreserveSig] int IsRecommended();
        void MakeDefault([MarshalAs(UnmanagedType.LPWStr)] string description);
        void Invoke(DataObject files);
    }

    [ComImport, Guid("973810ae-9599-4b88-9e4d-6ee98c9552da"), InterfaceType(ComInterfaceType.InterfaceIsIUnknown)]
    interface IEnumAssocHandlers
    {
        [PreserveSig] int Next(uint count, out IAssocHandler handler, out uint fetched);
    }

    [ComImport, Guid("43826d1e-e718-42ee-bc55-a1e261c37bfe"), InterfaceType(ComInterfaceType.InterfaceIsIUnknown)]
    interface IShellItem
    {
        void BindToHandler(IntPtr context, ref Guid handler, ref Guid type, [MarshalAs(UnmanagedType.Interface)] out object result);
    }

    public class Program
    {
        public string nativeId, name, applicationPath, iconSourcePath;
        public bool isDefault;
        internal IAssocHandler Handler;

        public void Open(string path)
        {
            Guid shellItem = typeof(IShellItem).GUID, dataObject = typeof(DataObject).GUID;
            Guid asData = new Guid("b8c0bd9f-ed24-455c-83e6-d5390c4fe8c4");
            IShellItem item;
            object data;
            Shell.SHCreateItemFromParsingName(path, IntPtr.Zero, ref shellItem, out item);
            item.BindToHandler(IntPtr.Zero, ref asData, ref dataObject, out data);
            Handler.Invoke((DataObject)data);
        }
    }

    public static class Shell
    {
        [DllImport("shell32.dll", CharSet = CharSet.Unicode, PreserveSig = false)]
        internal static extern void SHCreateItemFromParsingName(string path, IntPtr context, ref Guid type, out IShellItem item);

        [DllImport("shell32.dll", CharSet = CharSet.Unicode, PreserveSig = false)]
        static extern void SHAssocEnumHandlers(string extension, int filter, out IEnumAssocHandlers handlers);

        [DllImport("shlwapi.dll", CharSet = CharSet.Unicode)]
        static extern int AssocQueryStringW(uint flags, uint kind, string extension, string extra, StringBuilder text, ref uint length);

        const int Recommended = 1;
        const uint Executable = 2, ApplicationId = 21, IgnoreUnknown = 0x400;

        public static List<Program> ProgramsFor(string path)
        {
            List<Program> programs = new List<Program>();
            string extension = Path.GetExtension(path);
            if (string.IsNullOrEmpty(extension)) return programs;
            string[] usual = { Ask(extension, Executable), Ask(extension, ApplicationId) };
            IEnumAssocHandlers handlers;
            SHAssocEnumHandlers(extension, Recommended, out handlers);
            IAssocHandler handler;
            uint fetched;
            while (handlers.Next(1, out handler, out fetched) == 0 && fetched == 1)
            {
                // One program with a damaged registration doesn't hide the others.
                try { programs.Add(Describe(handler, usual)); } catch (COMException) { }
            }
            return programs;
        }

        static Program Describe(IAssocHandler handler, string[] usual)
        {
            Program program = new Program { Handler = handler };
            handler.GetName(out program.nativeId);
            handler.GetUIName(out program.name);
            program.isDefault = Array.Exists(usual, name => string.Equals(name, program.nativeId, StringComparison.OrdinalIgnoreCase));
            program.applicationPath = FileOrNothing(program.nativeId);
            try
            {
                string icon;
                int index;
                handler.GetIconLocation(out icon, out index);
                program.iconSourcePath = FileOrNothing(icon);
            }
            catch (COMException) { }
            return program;
        }

        static string FileOrNothing(string path)
        {
            return File.Exists(path) && Path.IsPathRooted(path) ? path : null;
        }

        static string Ask(string extension, uint kind)
        {
            uint length = 4096;
            StringBuilder text = new StringBuilder((int)length);
            return AssocQueryStringW(IgnoreUnknown, kind, extension, null, text, ref length) == 0 ? text.ToString() : null;
        }
    }
}
'@

# Neither a byte-order mark nor the console's own code page.
$utf8 = New-Object System.Text.UTF8Encoding $false

function Write-Text([string]$Text) {
  $bytes = $utf8.GetBytes($Text)
  $output = [Console]::OpenStandardOutput()
  $output.Write($bytes, 0, $bytes.Length)
  $output.Flush()
}

function Get-HandlerId([string]$NativeId) {
  $sha256 = [System.Security.Cryptography.SHA256]::Create()
  $hash = $sha256.ComputeHash($utf8.GetBytes("win32" + [char]0 + $NativeId))
  return -join ($hash | ForEach-Object { $_.ToString("x2") })
}

$programs = @([OpenWith.Shell]::ProgramsFor($Path))

if ($Mode -eq "list") {
  $records = @($programs | ForEach-Object {
    $record = @{ nativeId = $_.nativeId; name = $_.name; isDefault = $_.isDefault }
    if ($_.applicationPath) { $record.applicationPath = $_.applicationPath }
    if ($_.iconSourcePath) { $record.iconSourcePath = $_.iconSourcePath }
    $record
  })
  # Each by itself: a list of one would lose its brackets.
  Write-Text ("[" + (@($records | ForEach-Object { ConvertTo-Json $_ -Compress }) -join ",") + "]")
  exit 0
}

if ($Mode -eq "prepare-open") {
  $program = $programs | Where-Object { (Get-HandlerId $_.nativeId) -eq $HandlerId } | Select-Object -First 1
  if (-not $program) { exit 2 }
  Write-Text "{`"ready`":true}`n"
  $line = (New-Object System.IO.StreamReader([Console]::OpenStandardInput(), $utf8)).ReadLine()
  if (-not $line) { exit 3 }
  $message = ConvertFrom-Json $line
  if ($message.command -ne "invoke") { exit 3 }
  $program.Open($message.path)
  exit 0
}

exit 1
