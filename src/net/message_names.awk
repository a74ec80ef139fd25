# Lists the enums of message.proto for the compiler, by the names that the game's code and scripts use. In an id, a capital
# after a capital is small: CBagList is CbagList. All else is written together: not_found_role is NotFoundRole.
function written(name,    letters, count, i, before, text) {
    count = split(name, letters, "")
    for (i = 1; i <= count; ++i) {
        if (letters[i] == "_") continue
        before = i == 1 ? "_" : letters[i - 1]
        if (before == "_")
            text = text toupper(letters[i])
        else
            text = text (before ~ /[A-Z]/ ? tolower(letters[i]) : letters[i])
    }
    return text
}
/^enum / { printf "#define %s_NAMES(X)", $2; listed = 1 }
/^  [A-Za-z0-9_]+ = / { printf " X(%s, %d)", written($1), $3 }
/^}/ && listed { print ""; listed = 0 }
