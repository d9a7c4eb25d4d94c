/**
 * Ends an update on macOS: puts the new application in the place of the one that is ending, and opens it. Given are the
 * ending process, the installed bundle and the new copy beside it. An application that is still there after a minute is
 * left alone.
 */
export const SWAP_SH = `#!/bin/sh
app=$2
new=$3
old=$2.old-update
left=120
while kill -0 "$1" 2>/dev/null; do
  [ "$left" -gt 0 ] || exit 1
  left=$((left - 1))
  sleep 0.5
done
rm -rf "$old"
# If an earlier old copy couldn't be removed, mv would put the application inside it.
if [ ! -e "$old" ] && mv "$app" "$old"; then
  if mv "$new" "$app"; then
    rm -rf "$old"
  else
    mv "$old" "$app"
  fi
fi
open "$app"
rm -rf "$new"
`;
